/**
 * Random histories of edits and deletions on two devices and in the calendar. Runs fail or are killed at any request,
 * the storage is down, both devices run at once, they travel between time zones, and their clocks are an hour apart.
 * Afterwards no edit is lost, no event exists twice, and further runs write nothing.
 */
import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { momentIn, type StoredEvent } from '../../../test/stand-ins/calendar-account';
import '../../../test/seed';
import type { Fault } from '../../../test/stand-ins/network';
import { addDays } from '../../core/base/dates';
import type { Booking, Database } from '../../core/store/model';
import { HOME, loadDevices, SERVICE_IDS, useZone, type Device, type World } from '../fixtures/world';
import { localDateTime } from '../moments';
import type { ServiceId } from './links';
import type { LinkRecord } from './phone-link';
import { shiftFor } from './zone';

// The seed is fixed, so every test run plays the same histories. Set RUNS=5000 to try more.
const { RUNS } = process.env;
fc.configureGlobal({ ...fc.readConfigureGlobal(), numRuns: Number(RUNS ?? 50) });
vi.setConfig({ testTimeout: RUNS ? 3_600_000 : 300_000 });

const newWorld = await loadDevices();
vi.useFakeTimers({ toFake: ['Date'] });

const IDS = ['b1', 'b2'];
/** The week that starts on this day includes the start of daylight saving in London. */
const FIRST_DAY = '2026-03-26';
const FAULTS: Fault[] = ['request lost', 'reply lost', 503];
const ZONES = [HOME, 'America/New_York', 'Pacific/Auckland'];
/** A run rarely makes more requests than this, counting those to the storage. */
const REQUESTS = 9;
const FIELDS = ['title', 'date', 'start', 'end', 'address', 'notes', 'status', 'breakNote'] as const;

type Fields = Pick<Booking, (typeof FIELDS)[number]>;

const step = fc.record({
  kind: fc.constantFrom(
    ...(['edit', 'edit', 'calendar edit', 'calendar edit', 'run', 'run', 'run', 'upload'] as const),
    ...(['run without upload', 'failing run', 'run without storage', 'both run', 'delete event'] as const),
    ...([
      'edit',
      'calendar edit',
      'killed run',
      'killed run',
      'sync now',
      'travel',
      'delete booking',
    ] as const),
  ),
  onB: fc.boolean(),
  id: fc.constantFrom(...IDS),
  /** Whether both devices run before an edit. Without that, most edits would be conflicts. */
  afterRuns: fc.boolean(),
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

function timesFor({ date, start, end = '' }: Fields, zone: string): Pick<StoredEvent, 'start' | 'end'> {
  if (!start) return { start: date, end: addDays(date, 1) };
  const lastDay = end < start ? addDays(date, 1) : date;
  return { start: momentIn(`${date}T${start}:00`, zone), end: momentIn(`${lastDay}T${end}:00`, zone) };
}

const copiesOf = ({ storage, a, b }: World): [Database, Database, Database] => [
  JSON.parse(storage.text) as Database,
  a.store.db,
  b.store.db,
];

const bookingIn = ({ bookings }: Database, id: string) => bookings.find(booking => booking.id === id);

/** The zone in which the calendar shows the bookings' times. */
const zoneOf = (world: World, service: ServiceId): string =>
  (service === 'apple' ? world.a.LINKS.phone.record() : copiesOf(world)[0].calSync)?.zone?.name ?? HOME;

/** The bookings as the user expects them. An edit to an outdated version is a conflict, which either side may win. */
class Expectations {
  readonly bookings = new Map<string, Fields>();
  readonly conflicts = new Set<string>();

  holds(booking: Booking | undefined, id: string): boolean {
    return fieldsOf(booking) === fieldsOf(this.bookings.get(id));
  }

  /** Null fields delete the booking. */
  record(id: string, fields: Partial<Fields> | null, upToDate: boolean): void {
    if (!upToDate) this.conflicts.add(id);
    if (!fields) this.bookings.delete(id);
    else this.bookings.set(id, { date: '', ...this.bookings.get(id), ...fields });
  }
}

function editInApp(device: Device, { id, pick }: Step, expected: Expectations): void {
  if (!device.booking(id)) return;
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
  // Events omit `breakNote`, so it syncs only through the storage. A unique value identifies each version.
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
  const isMapped =
    service === 'apple' || copiesOf(world).every(({ calSync }) => calSync.events[id]?.id === event.id);
  // An undo in the calendar can be lost if one device has pulled the original edit but not yet uploaded it.
  const after = fieldsOf({ ...expected.bookings.get(id), ...fields });
  const isUndo = copiesOf(world).some(copy => fieldsOf(bookingIn(copy, id)) === after);
  const isSafe =
    isMapped && isSettled(world, service, id, expected) && !(isUndo && hasUnsharedPull(world, id));
  // An edit in the calendar never brings a deleted booking back.
  if (expected.bookings.has(id)) expected.record(id, fields, isSafe);
  const { title = event.title, address: location = event.location, date } = fields;
  world.calendar.edit(event, {
    title,
    location,
    ...(date && timesFor({ ...fields, date }, zoneOf(world, service))),
  });
}

const hasUnsharedPull = (world: World, id: string): boolean =>
  new Set(copiesOf(world).map(copy => bookingIn(copy, id)?.pulledAt)).size > 1;

/** Whether the booking's last edit in the app has reached the storage and the calendar, with nothing left to send. */
function isSettled(world: World, service: ServiceId, id: string, expected: Expectations): boolean {
  const copies = copiesOf(world);
  const hasLastEdit = (copy: Database): boolean =>
    bookingIn(copy, id)?.breakNote === expected.bookings.get(id)?.breakNote;
  const zone = zoneOf(world, service);
  function isSent(copy: Database, link: LinkRecord | null = copy.calSync): boolean {
    const [booking, { hashOf, eventOf }] = [bookingIn(copy, id), world.a];
    const hash = booking && hashOf(shiftFor(zone).toLink(eventOf(booking)));
    return !!hash && link?.zone?.name === zone && link.events[id]?.hash === hash;
  }
  const [uploaded, onPhone] = copies;
  if (!hasLastEdit(uploaded) || copies.some(copy => bookingIn(copy, id)?.status === 'Cancelled'))
    return false;
  if (service === 'apple') return hasLastEdit(onPhone) && isSent(onPhone, world.a.LINKS.phone.record());
  return copies.every(copy => isSent(copy));
}

async function play(world: World, service: ServiceId, action: Step, expected: Expectations): Promise<void> {
  const { a, b, calendar, network } = world;
  const { kind, id, pick } = action;
  const device = action.onB ? b : a;
  let requests = 0;
  const isPicked = (): boolean => requests++ === pick % REQUESTS;
  useZone(device.zone);
  if (kind === 'edit') editInApp(device, action, expected);
  else if (kind === 'calendar edit') editInCalendar(world, service, action, expected);
  else if (kind === 'upload') await device.sync();
  else if (kind === 'run') await device.run();
  else if (kind === 'run without upload') await device.syncCalendar();
  else if (kind === 'sync now') await device.run({ interactive: true });
  else if (kind === 'killed run') await device.runUntilKilled(isPicked, !!(pick & 64));
  else if (kind === 'travel') device.zone = pickOf(ZONES, pick);
  else if (kind === 'both run') {
    if (a.zone === b.zone) await Promise.all([a.run(), b.run()]);
  } else if (kind === 'delete booking') {
    // Deleting ends a booking's history, so it is kept rare.
    if (!device.booking(id) || pick % 2) return;
    expected.record(id, null, expected.holds(device.booking(id), id));
    device.remove('bookings', id);
  } else if (kind === 'delete event') {
    const event = calendar.events.find(({ key }) => key === id);
    // Deleting an event also discards any edit to it that no device has pulled yet.
    if (event && ![a, b].some(each => expected.holds(each.booking(id), id))) expected.conflicts.add(id);
    if (event) calendar.remove(event);
  } else {
    if (kind === 'failing run') network.fault = () => (isPicked() ? pickOf(FAULTS, pick >> 5) : undefined);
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
      async function takeTurns(runs: number): Promise<void> {
        for (let turn = 0; turn < runs; turn++) {
          setClock(turn % 2 === 1);
          await (turn % 2 ? b : a).run();
        }
      }

      const expected = new Expectations();
      setClock(false);
      for (const id of IDS) {
        a.add({ id, date: FIRST_DAY, ...(id === 'b1' && { start: '09:00', end: '17:00' }) });
        expected.record(id, { ...a.booking(id) }, true);
      }
      await takeTurns(2);
      for (const action of history) {
        if (action.afterRuns && action.kind.includes('edit')) await takeTurns(3);
        setClock(action.onB);
        await play(world, service, action, expected);
      }
      await takeTurns(6);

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
      const onClock = (when: string | number): string | number =>
        typeof when === 'string' ? when : momentIn(localDateTime(when), zoneOf(world, service));
      expect(calendar.calendars.size).toBe(1);
      expect(calendar.events.map(event => shown(event.key, event)).sort()).toEqual(
        a
          .wantedEvents()
          .map(event => shown(event.id, { ...event, start: onClock(event.start), end: onClock(event.end) }))
          .sort(),
      );

      const writes = [calendar.writes, storage.writes];
      await takeTurns(2);
      expect([calendar.writes, storage.writes, a.state.status]).toEqual([...writes, 'ok']);
    }),
  );
  // Guards against histories so full of conflicts that they prove nothing.
  expect(editsChecked).toBeGreaterThan(50);
});
