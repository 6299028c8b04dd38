/*
 * Takes equipment imports from plan to undo against the real store module and the browser's
 * localStorage. Incoming items go through `planGearImport`, the plan through `applyGearImport`,
 * and the outcome it returns is all that `undoGearImport` gets. The tests share the store's one
 * `db`, so each calls `start` before it imports, and localStorage is emptied after each. The last
 * tests only ask whether a change would fit into the storage.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { DATABASE, VAULT } from '../../../core/keys';
import {
  byId,
  changeRecord,
  db,
  flush,
  replace,
  serialize,
  subscribe,
  upsert,
} from '../../../core/store/database';
import { remove } from '../../../core/store/delete';
import { mergeDb } from '../../../core/store/merge';
import { blank, type Database, type GearItem } from '../../../core/store/model';
import { applyGearImport, undoGearImport } from './apply';
import { fillStorage } from './fixtures/storage';
import type { IncomingItem } from './incoming';
import { planGearImport } from './plan';
import { roomFor, roomForGear } from './room';

const CAMERA: GearItem = {
  id: 'cam',
  name: 'FX6',
  serial: 'A1',
  qty: 3,
  notes: 'Mine',
  log: [{ id: 'l', kind: 'clean', date: '2024-06-01' }],
  updatedAt: 5,
};

/**
 * Replaces the whole store. The clone keeps later edits away from `CAMERA`, which the expectations
 * use as the unchanged original.
 */
function start(data: Partial<Database>): void {
  replace({ ...blank(), ...structuredClone(data) });
  flush();
}
const plan = (...items: IncomingItem[]) => planGearImport(items, { onSerial: 'update' });
/**
 * Moves the clock on by a second, so that an edit gets a different `updatedAt` from the import's.
 * Undo compares these times to find edited records.
 */
const later = () => vi.setSystemTime(Date.now() + 1000);

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  localStorage.clear();
});

test('an import is one change, in which an update only overwrites what the list gives', () => {
  start({ gear: [CAMERA] });
  const changes = vi.fn();
  const stop = subscribe(changes);
  // Both spellings of the serial number match A1, so two rows update one record and the later name
  // wins. The service of 2024-01-01 is older than the log's entry of 2024-06-01, so only the one
  // of 2024-07-01 is added.
  const outcome = applyGearImport(
    plan(
      { name: 'First', serial: 'a1', value: 900, notes: ' ', lastService: '2024-01-01' },
      { name: ' Second ', serial: 'A-1', lastService: '2024-07-01' },
      { name: 'Stand' },
    ),
  );
  stop();
  expect(changes).toHaveBeenCalledOnce();
  // The camera is copied only before its first update, so an undo would go back past both rows.
  // `ids` still has one entry per row.
  expect(outcome).toMatchObject({ updated: ['cam'], before: [CAMERA], ids: ['cam', 'cam', db.gear[1]?.id] });
  const note = 'Last service, as an imported list gave it';
  expect(db.gear).toMatchObject([
    { name: 'Second', qty: 3, value: 900, notes: 'Mine', log: [{ id: 'l' }, { date: '2024-07-01', note }] },
    { name: 'Stand', qty: 1, value: '', category: '' },
  ]);
  expect(db.gear.some(item => item.shared)).toBe(false);
});

test('an update whose match was deleted meanwhile adds the item', () => {
  start({ gear: [CAMERA] });
  const planned = plan({ name: 'FX6', serial: 'A1' });
  // The plan still holds its match, but `carry` looks the id up again in the store and falls back
  // to adding.
  remove('gear', 'cam');
  expect(applyGearImport(planned)).toMatchObject({ added: [db.gear[0]?.id], updated: [] });
});

test('a second list from the same sender updates its items and kits, and each import can be undone', () => {
  start({ gear: [CAMERA] });
  const items = [
    { name: 'FX6', ref: 'r1', serial: 'A1' },
    { name: 'Nova', ref: 'r2' },
  ];
  // Each pair is a row index and a quantity. Row 1 counts once, with 2.5 cut to 2, and row 7
  // doesn't exist. `gearQty` lists only quantities above 1, so the camera isn't in it.
  const kit = {
    ref: 'k',
    name: 'Interview',
    items: [
      [0, 1],
      [1, 2.5],
      [1, 9],
      [7, 1],
    ] as [number, number][],
  };
  const kits = [
    { ...kit, description: 'Sit-down' },
    { name: 'Empty', items: [] },
  ];
  const first = applyGearImport(planGearImport(items), { kits, from: 'Jo' });
  const nova = first.added[0]!;
  // The camera's row was skipped as a duplicate, yet the kit holds it, because a skipped row
  // reports the id of the owned item.
  expect(db.kits).toMatchObject([{ gear: ['cam', nova], shared: { ref: 'k', by: 'Jo' } }]);
  expect(db.kits[0]?.gearQty).toEqual({ [nova]: 2 });

  // With every row of the kit skipped, the stored kit must not be rewritten.
  const skipping = planGearImport(items);
  skipping.rows[1]!.action = 'skip';
  expect(applyGearImport(skipping, { kits: [{ ...kit, name: 'Ignored' }] }).kits).toEqual([]);
  expect(undoGearImport(first)).toEqual({ removed: 1, restored: 0, kept: 0 });
  expect([db.gear, db.kits]).toEqual([[CAMERA], []]);

  applyGearImport(planGearImport(items), { kits });
  const more = planGearImport([...items, { name: 'Lav', ref: 'r3' }]);
  const second = applyGearImport(more, { kits: [{ ...kit, name: 'Renamed', items: [[2, 1]] }] });
  expect(db.kits).toMatchObject([{ name: 'Renamed', description: 'Sit-down', gear: second.added }]);
  // The kit is restored first, so the item that only its new version holds can go.
  expect(undoGearImport(second)).toEqual({ removed: 1, restored: 1, kept: 0 });
  expect(db.kits).toMatchObject([{ name: 'Interview' }]);
});

test('undo leaves what was changed or used since, and ignores what has gone', () => {
  start({ gear: [CAMERA] });
  const names = ['Edited', 'Booked', 'In a booked kit', 'Deleted', 'Untouched'];
  const outcome = applyGearImport(
    plan(...names.map(name => ({ name })), { name: 'New name', serial: 'A1' }),
    {
      kits: [{ name: 'Kit', items: [[2, 1]] }],
    },
  );
  // The third item is passed over here because it is used through the kit, which the booking below
  // holds.
  const [edited = '', booked = '', , deleted = ''] = outcome.added;
  later();
  for (const id of [edited, 'cam']) changeRecord('gear', id, item => void (item.location = 'Van'));
  upsert('bookings', { date: '2030-01-01', gear: [booked], kits: outcome.kits });
  remove('gear', deleted);
  // Only “Untouched” goes. The camera and three added items are kept, and the deleted one counts
  // nowhere.
  expect(undoGearImport(outcome)).toEqual({ removed: 1, restored: 0, kept: 4 });
  expect(db.gear.map(({ name }) => name)).toEqual(['New name', 'Edited', 'Booked', 'In a booked kit']);
});

test('undo finds its records behind a clock that runs ahead, and survives a merge with the imported copy', () => {
  // The record's time is an hour ahead of this clock, so the import must stamp it later still, and
  // undo must go by the stored times.
  const ahead = Date.now() + 3_600_000;
  start({ gear: [{ ...CAMERA, updatedAt: ahead }], updatedAt: ahead });
  const outcome = applyGearImport(plan({ name: 'Renamed', serial: 'A1' }, { name: 'Stand' }));
  expect(byId('gear', 'cam')?.updatedAt).toBeGreaterThan(ahead);
  const synced = structuredClone(db);
  expect(undoGearImport(outcome)).toEqual({ removed: 1, restored: 1, kept: 0 });
  expect(mergeDb(synced, db).gear).toMatchObject([{ name: 'FX6' }]);
});

// The vault makes the same growth need room twice: 30,000 is then too little, and 55,000 is
// enough.
test.each([
  ['fits', 30_000, false, true],
  ['does not fit', 15_000, false, false],
  ['does not fit twice, with the vault', 30_000, true, false],
  ['fits twice', 55_000, true, true],
])('a growth of 20,000 characters %s', (_, free, vault, fits) => {
  start({ gear: [CAMERA] });
  if (vault) localStorage.setItem(VAULT, 'v'.repeat(serialize().length * 2));
  fillStorage(free);
  const [keys, before] = [Object.keys(localStorage), serialize()];
  expect(roomForGear(plan({ name: 'Big', notes: 'n'.repeat(20_000) }))).toBe(fits);
  // The check must leave the storage as it was, with no extra key and the same database text.
  expect([Object.keys(localStorage).sort(), serialize(), localStorage.getItem(DATABASE)]).toEqual([
    keys.sort(),
    before,
    before,
  ]);
});

test.each([
  ['Google Inc.', true],
  ['Apple Computer, Inc.', false],
])('5,000 Cyrillic characters fit into the room for 20,000 in a browser by %s: %s', (vendor, fits) => {
  vi.spyOn(navigator, 'vendor', 'get').mockReturnValue(vendor);
  // The long Latin notes matter here: 5,000 Cyrillic letters at two bytes each need only 10,000,
  // but widening the whole text to two bytes would add some 50,000 more.
  start({ gear: [{ ...CAMERA, notes: 'n'.repeat(50_000) }] });
  fillStorage(20_000);
  expect(roomForGear(plan({ name: 'Big', notes: 'Ж'.repeat(5000) }))).toBe(fits);
});

test('a change that frees space fits into a full storage', () => {
  start({ gear: [CAMERA] });
  fillStorage(0);
  expect(roomFor(copy => (copy.gear = []))).toBe(true);
});
