/**
 * Random histories of edits, deletions and restored backups on two devices and in the calendar. Runs fail, are refused or
 * are killed at any request, the storage is down, both devices run at once, they travel between time zones, and their
 * clocks are an hour apart. Afterwards no edit is lost, no event exists twice, and further runs write nothing.
 */
import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { momentIn, wallTime, type StoredEvent } from '../../../test/stand-ins/calendar-account';
import '../../../test/seed';
import type { Fault } from '../../../test/stand-ins/network';
import { addDays } from '../../core/base/dates';
import type { Booking, Database } from '../../core/store/model';
import { HOME, loadDevices, SERVICE_IDS, useZone, type Device, type World } from '../fixtures/world';
import { localDateTime } from '../moments';
import type { ServiceId } from './links';
import { changedParts } from './parts';

// The seed is fixed, so every test run plays the same histories. Set RUNS=5000 to try more.
const { RUNS } = process.env;
fc.configureGlobal({ ...fc.readConfigureGlobal(), numRuns: Number(RUNS ?? 50) });
vi.setConfig({ testTimeout: RUNS ? 3_600_000 : 300_000 });

const newWorld = await loadDevices();
vi.useFakeTimers({ toFake: ['Date'] });
// After a rate limit, a run waits in steps of a second. Here they pass at once.
const { setTimeout: later } = globalThis;
vi.stubGlobal('setTimeout', (step: () => void, ms?: number) => later(step, ms === 1000 ? 0 : ms));

const IDS = ['b1', 'b2'];
/** The week that starts on this day includes the start of daylight saving in London. */
const FIRST_DAY = '2026-03-26';
/** 400 refuses a single event, and 429 is a rate limit. */
const FAULTS: Fault[] = ['request lost', 'reply lost', 503, 400, 429];
const ZONES = [HOME, 'America/New_York', 'Pacific/Auckland'];
/** A run rarely makes more requests than this, counting those to the storage. */
const REQUESTS = 9;

/** The fields that change together. Only the first three can be edited in the calendar. */
const PARTS = {
  title: ['title'],
  times: ['date', 'start', 'end'],
  place: ['address'],
  notes: ['notes'],
  status: ['status'],
  plan: ['editDays', 'deliverables'],
} as const;
type Part = keyof typeof PARTS;
const PART_NAMES = Object.keys(PARTS) as Part[];
type Fields = Partial<Pick<Booking, (typeof PARTS)[Part][number]>>;

const step = fc.record({
  kind: fc.constantFrom(
    ...(['edit', 'edit', 'calendar edit', 'calendar edit', 'run', 'run', 'run', 'upload'] as const),
    ...(['run without upload', 'failing run', 'run without storage', 'both run', 'delete event'] as const),
    ...(['edit', 'calendar edit', 'killed run', 'killed run', 'travel', 'delete booking'] as const),
    ...(['back up', 'restore'] as const),
  ),
  onB: fc.boolean(),
  id: fc.constantFrom(...IDS),
  /** Whether both devices run before an edit. Without that, most edits would be conflicts. */
  afterRuns: fc.boolean(),
  pick: fc.noBias(fc.nat(9999)),
});
type Step = typeof step extends fc.Arbitrary<infer T> ? T : never;

/** An empty text or list counts as missing. */
const valueOf = (fields: Fields | undefined, part: Part): string =>
  JSON.stringify(PARTS[part].map(name => String(fields?.[name] ?? '') && fields?.[name]));
const pickOf = <T>(list: readonly T[], pick: number): T => list[pick % list.length] as T;

function scheduleFor(pick: number): Pick<Booking, 'date' | 'start' | 'end'> {
  const [start, end] = pickOf([[], ['09:00', '17:00'], ['22:00', '04:00']], pick >> 3);
  return { date: addDays(FIRST_DAY, (pick >> 5) % 6), start, end };
}

function timesFor({ date = '', start, end = '' }: Fields, zone: string): Pick<StoredEvent, 'start' | 'end'> {
  if (!start) return { start: date, end: addDays(date, 1) };
  const lastDay = end < start ? addDays(date, 1) : date;
  return { start: momentIn(`${date}T${start}:00`, zone), end: momentIn(`${lastDay}T${end}:00`, zone) };
}

/** The bookings as the user expects them. Whoever changes an outdated value causes a conflict, which either side may win. */
class Expectations {
  readonly bookings = new Map<string, Fields>();
  /** A booking's id for all of it, or the id and a part. */
  readonly conflicts = new Set<string>();
  /** Who last edited each part in the app, and the booking's timestamp then. */
  readonly lastEdits = new Map<string, { device: Device; updatedAt: number }>();

  /** Null fields delete the booking. */
  record(id: string, fields: Fields | null, isCurrent: (part: Part) => boolean): void {
    const before = this.bookings.get(id);
    if (!fields || !before) {
      if (!PART_NAMES.every(isCurrent)) this.conflicts.add(id);
      if (fields) this.bookings.set(id, fields);
      else this.bookings.delete(id);
      return;
    }
    const after = { ...before, ...fields };
    for (const part of PART_NAMES)
      if (PARTS[part].some(name => name in fields) && !isCurrent(part)) this.conflicts.add(`${id}/${part}`);
    this.bookings.set(id, after);
  }

  /** Records a change on a device, which conflicts if that device doesn't show the latest value. */
  recordOn(device: Device, id: string, fields: Fields | null): void {
    const booking = device.booking(id);
    this.record(id, fields, part => valueOf(booking, part) === valueOf(this.bookings.get(id), part));
  }

  /**
   * Whether the device has not received the last edit, or only by way of the calendar. The devices' clocks then decide
   * later which change wins, and they can be an hour apart.
   */
  isOutdatedOn(device: Device, id: string, part: Part): boolean {
    const last = this.lastEdits.get(`${id}/${part}`);
    return !!last && last.device !== device && last.updatedAt > (device.booking(id)?.updatedAt ?? 0);
  }

  isOpen(id: string, part: Part): boolean {
    return this.conflicts.has(id) || this.conflicts.has(`${id}/${part}`);
  }
}

function editInApp(world: World, { id, onB, pick }: Step, expected: Expectations): void {
  const device = onB ? world.b : world.a;
  if (!device.booking(id)) return;
  const day = addDays(FIRST_DAY, pick % 3);
  const fields = pickOf<Partial<Booking>>(
    [
      { title: `App ${pick}` },
      { notes: `Notes ${pick}` },
      { notes: `Notes ${pick}`, title: `Noted ${pick}` },
      { address: `Street ${pick}` },
      { status: pickOf(['Enquiry', 'Confirmed', 'Cancelled'] as const, pick >> 3) },
      { editDays: pick & 8 ? [{ date: day }] : [] },
      { deliverables: pick & 8 ? [{ id: `${id}-cut`, name: 'Cut', due: day }] : [] },
      scheduleFor(pick),
    ],
    pick,
  );
  const parts = PART_NAMES.filter(part => PARTS[part].some(name => name in fields));
  for (const part of parts)
    if (expected.isOutdatedOn(device, id, part)) expected.conflicts.add(`${id}/${part}`);
  expected.recordOn(device, id, fields);
  device.edit(id, fields);
  const { updatedAt = 0 } = device.booking(id) ?? {};
  for (const part of parts) expected.lastEdits.set(`${id}/${part}`, { device, updatedAt });
}

function editInCalendar({ a, b, calendar }: World, { id, pick }: Step, expected: Expectations): void {
  const [event, twin] = calendar.events.filter(({ key }) => key === id);
  if (!event || twin) return;
  const fields = pickOf<Fields>(
    [{ title: `Cal ${pick}` }, { address: `Pier ${pick}` }, scheduleFor(pick)],
    pick,
  );
  const zone = event.zone ?? HOME;
  const latest = expected.bookings.get(id);
  const shows: Record<string, boolean> = latest
    ? {
        title: event.title === latest.title,
        place: event.location === (latest.address ?? ''),
        times:
          JSON.stringify(timesFor(latest, zone)) === JSON.stringify({ start: event.start, end: event.end }),
      }
    : {};
  const after = { ...latest, ...fields };
  // An edit that is undone in the calendar can come back from a device that has not shared it.
  const isUndo = (part: Part): boolean =>
    valueOf(latest, part) !== valueOf(after, part) &&
    [a, b].some(device => valueOf(device.booking(id), part) === valueOf(after, part));
  // An edit in the calendar never brings a deleted booking back. If a backup does, before a run has deleted the event, the
  // restored booking may take the edit.
  expected.record(id, latest ? fields : null, part => !!shows[part] && !isUndo(part));
  const { title = event.title, address: location = event.location, date } = fields;
  calendar.edit(event, { title, location, ...(date && timesFor(fields, zone)) });
}

const backups = new Map<Device, string>();

async function play(world: World, action: Step, expected: Expectations): Promise<void> {
  const { a, b, calendar, network } = world;
  const { kind, id, pick } = action;
  const device = action.onB ? b : a;
  let requests = 0;
  const isPicked = (): boolean => requests++ === pick % REQUESTS;
  useZone(device.zone);
  if (kind === 'edit') editInApp(world, action, expected);
  else if (kind === 'calendar edit') editInCalendar(world, action, expected);
  else if (kind === 'upload') await device.sync();
  else if (kind === 'run') await device.run();
  else if (kind === 'run without upload') await device.syncCalendar();
  else if (kind === 'killed run') await device.runUntilKilled(isPicked, !!(pick & 64));
  else if (kind === 'travel') device.zone = pickOf(ZONES, pick);
  else if (kind === 'both run') {
    if (a.zone === b.zone) await Promise.all([a.run(), b.run()]);
  } else if (kind === 'delete booking') {
    // Deleting ends a booking's history, so it is kept rare.
    if (!device.booking(id) || pick % 2) return;
    if (PART_NAMES.some(part => expected.isOutdatedOn(device, id, part))) expected.conflicts.add(id);
    expected.recordOn(device, id, null);
    device.remove('bookings', id);
  } else if (kind === 'back up') {
    backups.set(device, device.store.serialize());
  } else if (kind === 'restore') {
    const backup = JSON.parse(backups.get(device) ?? 'null') as Database | null;
    if (!backup) return;
    // A restore counts as a change of every field, so it conflicts with any edit that the other device hasn't shared.
    const syncStorage = async (): Promise<void> => {
      for (const each of [a, b, a]) await each.sync();
    };
    await syncStorage();
    for (const each of IDS) {
      const booking = backup.bookings.find(({ id: other }) => other === each);
      const fields = Object.values(PARTS).flatMap(names => names.map(name => [name, booking?.[name]]));
      expected.recordOn(device, each, booking ? (Object.fromEntries(fields) as Fields) : null);
      // If an edit was pulled, but the event could not be sent back, the restored booking takes the edit again.
      for (const event of calendar.events.filter(({ key }) => key === each))
        for (const part of changedParts(
          { ...event, allDay: typeof event.start === 'string' },
          event.sent ?? '',
        ))
          expected.conflicts.add(`${each}/${part}`);
    }
    device.replaceAll(backup);
    await syncStorage();
  } else if (kind === 'delete event') {
    const event = calendar.events.find(({ key }) => key === id);
    // Deleting an event also discards any edit to it that no device has pulled yet.
    for (const part of PART_NAMES)
      if (
        event &&
        [a, b].every(each => valueOf(each.booking(id), part) !== valueOf(expected.bookings.get(id), part))
      )
        expected.conflicts.add(`${id}/${part}`);
    if (event) calendar.remove(event);
  } else {
    if (kind === 'failing run') network.fault = () => (isPicked() ? pickOf(FAULTS, pick >> 5) : undefined);
    else device.storageDown = true;
    await device.run();
    network.fault = () => {};
    device.storageDown = false;
  }
}

const LINKS: [string, ServiceId, boolean][] = [
  ...SERVICE_IDS.map((service): [string, ServiceId, boolean] => [service, service, false]),
  ['two phones with one iCloud calendar', 'apple', true],
];

test.each(LINKS)('%s: all end in step, whatever happened before', async (_, service, isShared) => {
  let editsChecked = 0;
  const histories = fc.array(step, { maxLength: 25, size: 'max' });
  await fc.assert(
    fc.asyncProperty(histories, fc.constantFrom(0, 60, -60), async (history, minutesAhead) => {
      let minute = 0;
      const setClock = (onB: boolean): void =>
        void vi.setSystemTime(Date.UTC(2026, 2, 1, 12, minute++ + (onB ? minutesAhead : 0)));
      const world = newWorld(service, isShared);
      const { a, b, calendar, storage } = world;
      async function takeTurns(runs: number): Promise<void> {
        for (let turn = 0; turn < runs; turn++) {
          setClock(turn % 2 === 1);
          await (turn % 2 ? b : a).run();
        }
      }

      const expected = new Expectations();
      backups.clear();
      setClock(false);
      for (const id of IDS) {
        a.add({ id, date: FIRST_DAY, ...(id === 'b1' && { start: '09:00', end: '17:00' }) });
        expected.record(id, { ...a.booking(id) }, () => true);
      }
      await takeTurns(2);
      for (const action of history) {
        if (action.afterRuns && action.kind.includes('edit')) await takeTurns(3);
        setClock(action.onB);
        await play(world, action, expected);
      }
      await takeTurns(6);

      for (const id of IDS) {
        expect(b.booking(id)).toEqual(a.booking(id));
        const isClosed = (part: Part): boolean => !expected.isOpen(id, part);
        const valuesIn = (fields?: Fields): string[] =>
          PART_NAMES.filter(isClosed).map(part => `${id} ${part}: ${valueOf(fields, part)}`);
        expect(valuesIn(a.booking(id))).toEqual(valuesIn(expected.bookings.get(id)));
        if (PART_NAMES.every(isClosed))
          editsChecked += history.filter(action => action.id === id && action.kind.includes('edit')).length;
      }
      const shown = (
        key: string | undefined,
        { title, start, end, location }: Omit<StoredEvent, 'id' | 'calendarId' | 'updated'>,
      ) => JSON.stringify([key, title, start, end, location]);
      const clockTimes = (event: Pick<StoredEvent, 'start' | 'end'>, timeAt: (when: number) => string) => {
        const [start, end] = [event.start, event.end].map(when =>
          typeof when === 'string' ? when : timeAt(when),
        );
        return { start: start ?? '', end: end ?? '' };
      };
      expect(calendar.calendars.size).toBe(1);
      expect(
        calendar.events
          .map(event =>
            shown(event.key, { ...event, ...clockTimes(event, when => wallTime(when, event.zone ?? HOME)) }),
          )
          .sort(),
      ).toEqual(
        a
          .wantedEvents()
          .map(event => shown(event.id, { ...event, ...clockTimes(event, localDateTime) }))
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
