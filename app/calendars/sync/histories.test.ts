/**
 * Random histories of edits on two devices and in the calendar, with lost requests, storage outages, simultaneous runs and
 * clocks an hour apart. Afterwards no edit is lost, no event exists twice, and further runs write nothing.
 */
import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import type { StoredEvent } from '../../../test/stand-ins/calendar-account';
import type { Fault } from '../../../test/stand-ins/network';
import { addDays } from '../../core/base/dates';
import type { Booking, Database } from '../../core/store/model';
import { loadDevices, SERVICE_IDS, type Device, type World } from '../fixtures/world';
import { momentOf } from '../moments';
import type { ServiceId } from './links';

// The same histories every time. RUNS=5000 tries more, and others.
const { RUNS } = process.env;
fc.configureGlobal(RUNS ? { numRuns: Number(RUNS) } : { numRuns: 120, seed: 1 });
if (RUNS) vi.setConfig({ testTimeout: 3_600_000 });

const newWorld = await loadDevices();
vi.useFakeTimers({ toFake: ['Date'] });

const IDS = ['b1', 'b2'];
/** The days from here on include the night when the clocks go forward. */
const FIRST_DAY = '2026-03-26';
const FAULTS: Fault[] = ['request lost', 'reply lost', 503];
const FIELDS = ['title', 'date', 'start', 'end', 'address', 'notes', 'status', 'breakNote'] as const;

type Fields = Pick<Booking, (typeof FIELDS)[number]>;

const step = fc.record({
  kind: fc.constantFrom(
    ...(['edit', 'edit', 'calendar edit', 'calendar edit', 'run', 'run', 'run', 'upload'] as const),
    ...(['run without upload', 'failing run', 'run without storage', 'both run', 'delete event'] as const),
  ),
  onB: fc.boolean(),
  id: fc.constantFrom(...IDS),
  pick: fc.noBias(fc.nat(9999)),
});
type Step = typeof step extends fc.Arbitrary<infer T> ? T : never;

const fieldsOf = (booking?: Partial<Booking>): string =>
  JSON.stringify(FIELDS.map(name => booking?.[name] || ''));
const pickOf = <T>(list: readonly T[], pick: number): T => list[pick % list.length] as T;

function scheduleFor(pick: number): Pick<Booking, 'date' | 'start' | 'end'> {
  const [start, end] = pickOf([[], ['09:00', '17:00'], ['22:00', '04:00']], pick >> 3);
  return { date: addDays(FIRST_DAY, (pick >> 5) % 6), start, end };
}

function timesFor({ date, start, end = '' }: Fields): Pick<StoredEvent, 'start' | 'end'> {
  if (!start) return { start: date, end: addDays(date, 1) };
  return { start: momentOf(date, start), end: momentOf(end < start ? addDays(date, 1) : date, end) };
}

/** What the user expects. An edit made over a version that is already outdated is a conflict: either side may win it. */
class Expectations {
  readonly bookings = new Map<string, Fields>();
  readonly conflicts = new Set<string>();

  holds(booking: Booking | undefined, id: string): boolean {
    return fieldsOf(booking) === fieldsOf(this.bookings.get(id));
  }

  record(id: string, fields: Partial<Fields>, upToDate: boolean): void {
    if (!upToDate) this.conflicts.add(id);
    this.bookings.set(id, { date: '', ...this.bookings.get(id), ...fields });
  }
}

function editInApp(device: Device, { id, pick }: Step, expected: Expectations): void {
  const day = addDays(FIRST_DAY, pick % 3);
  const fields = pickOf<Partial<Booking>>(
    [
      { title: `App ${pick}` },
      { notes: `Notes ${pick}`, title: `Noted ${pick}` },
      { address: `Street ${pick}` },
      { status: pickOf(['Enquiry', 'Confirmed', 'Cancelled'] as const, pick >> 3) },
      { editDays: pick & 8 ? [{ date: day }] : [] },
      { deliverables: pick & 8 ? [{ id: `${id}-cut`, name: 'Cut', due: day }] : [] },
      scheduleFor(pick),
    ],
    pick,
  );
  // No event shows this field, so only the storage can carry it. It also tells every version apart.
  const marked = { ...fields, breakNote: crypto.randomUUID() };
  expected.record(id, marked, expected.holds(device.booking(id), id));
  device.edit(id, marked);
}

function editInCalendar(world: World, service: ServiceId, { id, pick }: Step, expected: Expectations): void {
  const [event, twin] = world.calendar.events.filter(({ key }) => key === id);
  if (!event || twin) return;
  const fields = pickOf<Partial<Fields>>(
    [{ title: `Cal ${pick}` }, { address: `Pier ${pick}` }, scheduleFor(pick)],
    pick,
  );
  // After two devices created the event at once, the user may have kept the one that the map doesn't know.
  const copies = [JSON.parse(world.storage.text) as Database, world.a.store.db, world.b.store.db];
  const isMapped = service === 'apple' || copies.every(({ calSync }) => calSync.events[id]?.id === event.id);
  expected.record(id, fields, isMapped && isSettled(world, service, id, expected));
  const { title = event.title, address: location = event.location, date } = fields;
  world.calendar.edit(event, { title, location, ...(date && timesFor({ ...fields, date })) });
}

/** Whether the booking's last change has been uploaded and sent, and no device still has an older one to send. */
function isSettled(
  { a, b, storage }: World,
  service: ServiceId,
  id: string,
  expected: Expectations,
): boolean {
  const copy = JSON.parse(storage.text) as Database;
  const uploaded = copy.bookings.find(booking => booking.id === id);
  const isSent = (booking?: Booking, hash?: string): boolean =>
    !!booking && hash === a.hashOf(a.eventOf(booking));
  if (!expected.holds(uploaded, id) || [a, b].some(device => device.booking(id)?.status === 'Cancelled'))
    return false;
  if (service === 'apple')
    return (
      expected.holds(a.booking(id), id) && isSent(a.booking(id), a.LINKS.phone.record()?.events[id]?.hash)
    );
  return [copy, a.store.db, b.store.db].every(db =>
    isSent(
      db.bookings.find(booking => booking.id === id),
      db.calSync.events[id]?.hash,
    ),
  );
}

async function play(world: World, service: ServiceId, action: Step, expected: Expectations): Promise<void> {
  const { a, b, calendar, network } = world;
  const { kind, id, pick } = action;
  const device = action.onB ? b : a;
  if (kind === 'edit') editInApp(device, action, expected);
  else if (kind === 'calendar edit') editInCalendar(world, service, action, expected);
  else if (kind === 'upload') await device.sync();
  else if (kind === 'run') await device.run();
  else if (kind === 'run without upload') await device.syncCalendar();
  else if (kind === 'both run') await Promise.all([a.run(), b.run()]);
  else if (kind === 'delete event') {
    const event = calendar.events.find(({ key }) => key === id);
    // Deleting an event takes an edit that was made in it along.
    if (event && ![a, b].some(each => expected.holds(each.booking(id), id))) expected.conflicts.add(id);
    if (event) calendar.remove(event);
  } else {
    let requests = 0;
    if (kind === 'failing run')
      network.fault = () => (requests++ === pick % 5 ? pickOf(FAULTS, pick >> 3) : undefined);
    else device.storageDown = true;
    await device.run();
    network.fault = () => {};
    device.storageDown = false;
  }
}

test.each(SERVICE_IDS)('%s: all end in step, whatever happened before', async service => {
  let editsChecked = 0;
  const histories = fc.array(step, { maxLength: 25, size: 'max' });
  await fc.assert(
    fc.asyncProperty(histories, fc.constantFrom(0, 60, -60), async (history, minutesAhead) => {
      let minute = 0;
      const setClock = (onB: boolean): void =>
        void vi.setSystemTime(Date.UTC(2026, 2, 1, 12, minute++ + (onB ? minutesAhead : 0)));
      const world = newWorld(service);
      const { a, b, calendar, storage } = world;
      async function runBoth(rounds: number): Promise<void> {
        for (let turn = 0; turn < 2 * rounds; turn++) {
          setClock(turn % 2 === 1);
          await (turn % 2 ? b : a).run();
        }
      }

      const expected = new Expectations();
      setClock(false);
      for (const id of IDS) {
        a.add({ id, date: FIRST_DAY });
        expected.record(id, { ...a.booking(id) }, true);
      }
      await runBoth(1);
      for (const action of history) {
        setClock(action.onB);
        await play(world, service, action, expected);
      }
      await runBoth(3);

      for (const id of IDS) {
        expect(b.booking(id)).toEqual(a.booking(id));
        if (expected.conflicts.has(id)) continue;
        expect(fieldsOf(a.booking(id))).toBe(fieldsOf(expected.bookings.get(id)));
        editsChecked += history.filter(action => action.id === id && action.kind.includes('edit')).length;
      }
      // Deliverables and edit days are never read back, so after a conflict their event may show the losing version.
      const mayLag = (key = ''): boolean =>
        key.includes(':') && [...expected.conflicts].some(id => key.includes(id));
      const shown = (
        key: string | undefined,
        { title, start, end, location }: Omit<StoredEvent, 'id' | 'calendarId' | 'updated'>,
      ) => JSON.stringify(mayLag(key) ? [key] : [key, title, start, end, location]);
      expect(calendar.events.map(event => shown(event.key, event)).sort()).toEqual(
        a
          .wantedEvents()
          .map(event => shown(event.id, event))
          .sort(),
      );

      const writes = [calendar.writes, storage.writes];
      await runBoth(1);
      expect([calendar.writes, storage.writes, a.state.status]).toEqual([...writes, 'ok']);
    }),
  );
  // Guards against histories so full of conflicts that they prove nothing.
  expect(editsChecked).toBeGreaterThan(100);
});
