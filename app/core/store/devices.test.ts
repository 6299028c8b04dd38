/** Property tests: three devices with different clocks make random edits and sync in random order. */
import fc from 'fast-check';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import '../../../test/seed';
import { canon } from './compare';
import { mergeDb, sameCopy } from './merge';
import { blank, type Database, type ListName, type Stored } from './model';
import { ALL_LISTS } from './schema';
import { normalise } from './shape';

const HOUR = 3_600_000;

// A fixed seed keeps runs repeatable. RUNS=20000 tries more histories, with a random seed.
const { RUNS } = process.env;
fc.configureGlobal(RUNS ? { numRuns: Number(RUNS) } : { numRuns: 150, seed: 1 });
if (RUNS) vi.setConfig({ testTimeout: 3_600_000 });

/** Loads a separate instance of the store. It is sealed, so that it needs no localStorage. */
async function start(seat: number) {
  vi.resetModules();
  const random = vi.spyOn(Math, 'random').mockReturnValue(seat / 256);
  const store = await import('./database');
  const { remove } = await import('./delete');
  const { replaceAll } = await import('./restore');
  random.mockRestore();
  store.setSealed(true);
  return { store, remove, replaceAll };
}
type Device = Awaited<ReturnType<typeof start>>;

let devices: Device[];
/** The ids of everything created and deleted. Parts of a booking or log are named "parent id/own id". */
const made = new Set<string>();
const gone = new Set<string>();

beforeAll(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  // Two devices share a seat, so that ties occur too.
  devices = [await start(5), await start(5), await start(200)];
});
afterAll(() => void vi.useRealTimers());

// ---- User actions ----

type Act = (device: Device, pick: number, text: string) => void;

const pickOf = <T>(list: readonly T[], pick: number): T => list[pick % list.length] as T;
const recordOf = (db: Database, pick: number): [ListName, Stored | undefined] => {
  const list = pickOf(ALL_LISTS, pick);
  return [list, pickOf<Stored>(db[list], pick >> 4)];
};

function make({ store }: Device, pick: number, text: string): void {
  const { db } = store;
  const ids = (list: ListName): string[] => db[list].map(record => record.id);
  const id = `${text} ${pick}`;
  const list = pickOf(ALL_LISTS, pick);
  made.add(id);
  const record = {
    id,
    name: text,
    date: '2026-03-02',
    crew: ids('crew'),
    kits: ids('kits'),
    gear: ids('gear'),
    gearQty: Object.fromEntries(ids('gear').map(item => [item, 2])),
    venueId: pickOf(ids('venues'), pick),
    bookingId: pickOf(ids('bookings'), pick),
    notes: list === 'logs' ? [] : text,
    scriptAt: 0,
    breaks: [],
    ...(list === 'shifts' && { start: Date.now() }),
  };
  store.upsert(list, record);
}

/** `withBooking` says whether the booking is timestamped as well as its part. */
const savePart =
  (part: 'budget' | 'board' | 'quote' | 'invoice', withBooking: boolean): Act =>
  ({ store }, pick, text) =>
    void store.update(db => {
      const booking = pickOf(db.bookings, pick);
      if (!booking) return;
      made.add(`${booking.id}/${part}`);
      Object.assign(booking, { [part]: { notes: text, updatedAt: Date.now() } });
      if (part === 'invoice') delete booking.invoiceGoneAt;
      if (withBooking) booking.updatedAt = Date.now();
    });

const ACTS: Record<string, Act> = {
  make,
  change({ store }, pick, text) {
    const [list, record] = recordOf(store.db, pick);
    if (record) store.changeRecord(list, record.id, now => void Object.assign(now, { name: text }));
  },
  remove({ store, remove }, pick) {
    const [list, record] = recordOf(store.db, pick);
    if (!record) return;
    gone.add(record.id);
    remove(list, record.id);
  },
  budget: savePart('budget', false),
  board: savePart('board', true),
  quote: savePart('quote', false),
  invoice: savePart('invoice', true),
  dropInvoice: ({ store }, pick) =>
    void store.update(db => {
      const booking = pickOf(db.bookings, pick);
      if (!booking?.invoice) return;
      gone.add(`${booking.id}/invoice`);
      delete booking.invoice;
      booking.invoiceGoneAt = booking.updatedAt = Date.now();
    }),
  strip: ({ store }, pick, text) =>
    void store.update(db => {
      const booking = pickOf(db.bookings, pick);
      if (!booking) return;
      booking.shared = { rows: { strips: [...(booking.shared?.rows?.strips ?? []), text] } };
      booking.updatedAt = Date.now();
    }),
  note: ({ store }, pick, text) =>
    void store.update(db => {
      const log = pickOf(db.logs, pick);
      if (!log) return;
      made.add(`${log.id}/${text}`);
      log.notes.push({ id: `${log.id}/${text}`, text, at: new Date().toISOString() });
    }),
  changeNote: ({ store }, pick, text) =>
    void store.update(db => {
      const note = pickOf(pickOf(db.logs, pick)?.notes ?? [], pick >> 4);
      if (note) Object.assign(note, { text, upd: Date.now() });
    }),
  dropNote: ({ store }, pick) =>
    void store.update(db => {
      const log = pickOf(db.logs, pick);
      const note = pickOf(log?.notes ?? [], pick >> 4);
      if (!note) return;
      gone.add(note.id);
      log.notes = log.notes.filter(each => each !== note);
      log.dead = { ...log.dead, [note.id]: Date.now() };
      db.deleted[note.id] = Date.now();
    }),
  script: ({ store }, pick, text) =>
    void store.update(db => {
      const log = pickOf(db.logs, pick);
      if (log)
        Object.assign(log, {
          script: { name: text, paras: [] },
          scriptAt: Date.now(),
          updatedAt: Date.now(),
        });
    }),
  settings: ({ store }, pick, text) =>
    void store.update(db => {
      const settings = pickOf([db.profile, db.billing, db.priceList, db.templates], pick);
      Object.assign(settings, { region: text, updatedAt: Date.now() });
    }),
  calendar: ({ store }, pick, text) =>
    void store.update(db => {
      db.calSync.events[`event ${pick % 3}`] = { id: text, at: Date.now() };
      if (pick % 2) Object.assign(db.calSync, { calendarId: text, updatedAt: Date.now() });
    }),
};

// ---- Histories and syncing ----

const sent = (copy: Database): Database => normalise(JSON.parse(JSON.stringify(copy)) as object);
const syncFrom = (device: Device, other: Device): boolean => device.store.mergeIn(sent(other.store.db));
const copies = (): Database[] => devices.map(({ store }) => store.db);

const step = fc.record({
  who: fc.nat(2),
  wait: fc.constantFrom(0, 0, 0, 1, 300, 5000, 24 * HOUR),
  act: fc.constantFrom(...Object.keys(ACTS), 'make', 'make', 'syncFrom', 'syncFrom', 'syncFrom'),
  pick: fc.nat(255),
});
const histories = fc.record({
  /** Each device's clock offset, in milliseconds. */
  clocks: fc.tuple(...[0, 1, 2].map(() => fc.constantFrom(0, 0, 0, 40, -40, 2 * HOUR, -3 * HOUR))),
  steps: fc.array(step, { maxLength: 40, size: 'max' }),
});
type History = typeof histories extends fc.Arbitrary<infer T> ? T : never;

let now = 0;

function on(who: number, { clocks }: History, act: (device: Device) => void): void {
  vi.setSystemTime(now + (clocks[who] ?? 0));
  act(devices[who] as Device);
}

function play(played: History): void {
  now = Date.parse('2026-03-02T06:00:00Z');
  made.clear();
  gone.clear();
  for (const { store } of devices) store.replace(blank());
  for (const [turn, { who, wait, act, pick }] of played.steps.entries()) {
    now += wait;
    on(who, played, device => {
      if (act === 'syncFrom') syncFrom(device, devices[(who + 1 + (pick % 2)) % 3] as Device);
      else ACTS[act]?.(device, pick, `text ${turn}`);
    });
  }
}

/** Syncs all devices with each other until none changes or has anything left to write. */
function syncAll(played: History): void {
  for (let round = 0; round < 5; round++) {
    let changed = false;
    for (const who of [0, 1, 2])
      on(who, played, device => {
        for (const other of devices) {
          const before = device.store.revision();
          if (syncFrom(device, other) || device.store.revision() !== before) changed = true;
        }
      });
    if (!changed) return;
  }
  expect.fail('The devices never agree');
}

const check = (property: (played: History) => void): void => fc.assert(fc.property(histories, property));

test('two copies merge to the same in either order', () =>
  check(played => {
    play(played);
    const [a, b] = copies() as [Database, Database];
    expect(sameCopy(mergeDb(a, sent(b)), mergeDb(b, sent(a)))).toBe(true);
  }));

test('synced devices converge, and lose nothing that wasn’t deleted', () =>
  check(played => {
    play(played);
    syncAll(played);
    const [copy, ...others] = copies() as [Database, ...Database[]];
    for (const other of others) expect(sameCopy(copy, other)).toBe(true);

    const there = new Set<string>();
    for (const list of ALL_LISTS) for (const { id } of copy[list]) there.add(id);
    for (const log of copy.logs) for (const note of log.notes) there.add(note.id);
    for (const booking of copy.bookings)
      for (const part of ['budget', 'board', 'quote', 'invoice'] as const)
        if (booking[part]) there.add(`${booking.id}/${part}`);
    const deleted = (id: string): boolean => gone.has(id) || gone.has(id.split('/')[0] ?? '');
    expect([...made].filter(id => !there.has(id) && !deleted(id))).toEqual([]);
    for (const { crew = [], gear = [], gearQty = {}, kits = [], venueId } of copy.bookings)
      for (const id of [...crew, ...gear, ...Object.keys(gearQty), ...kits, venueId ?? []].flat())
        expect(there).toContain(id);
  }));

/** Keys that a restore isn't expected to preserve: timestamps, deletion marks, and data that a merge unites. */
const HIDDEN = /^(updatedAt|editedAt|upd|scriptAt|\w+GoneAt|dead|deleted|shared|calSync)$/;
function seen(copy: Database): string {
  const text = JSON.stringify(copy, (key, value: unknown) => {
    if (HIDDEN.test(key) || value === null) return undefined;
    return Array.isArray(value) ? value.toSorted((a: Stored, b: Stored) => (a.id < b.id ? -1 : 1)) : value;
  });
  return canon(JSON.parse(text));
}

test('the last edit wins on all devices, even from a slow clock', () => {
  fc.assert(
    fc.property(histories, step, (played, last) => {
      play(played);
      syncAll(played);
      now += last.wait + 1;
      on(last.who, played, device => ACTS[last.act]?.(device, last.pick, 'last'));
      const wanted = seen((devices[last.who] as Device).store.db);
      syncAll(played);
      for (const copy of copies()) expect(seen(copy)).toBe(wanted);
    }),
  );
});

test('a restored backup wins on every device', () => {
  fc.assert(
    fc.property(histories, fc.nat(2), fc.nat(2), (played, from, to) => {
      play(played);
      const backup = JSON.stringify(devices[from]?.store.db);
      syncAll(played);
      on(to, played, ({ replaceAll }) => replaceAll(JSON.parse(backup) as object));
      const wanted = seen((devices[to] as Device).store.db);
      syncAll(played);
      for (const copy of copies()) expect(seen(copy)).toBe(wanted);
    }),
  );
});
