import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { blank, type Booking, type Draft } from './model';
import { ALL_LISTS } from './schema';
import { MARKS_KEPT, migrateBooking, normalise, splitHires } from './shape';

const NOW = Date.parse('2026-03-02T06:00:00Z');
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: NOW }));
afterEach(() => void vi.useRealTimers());

const JUNK = [5, 'text', null, [], [{ id: 'in a list' }], {}, { id: '' }, { id: 7 }];

test('lists keep only records', () => {
  const record = { id: 'a', name: 'A', date: '2026-03-02', breaks: [] };
  const log = { ...record, notes: [], scriptAt: 0 };
  const of = (list: string): object =>
    list === 'logs' ? log : list === 'shifts' ? { ...record, start: NOW } : record;
  const shaped = normalise(Object.fromEntries(ALL_LISTS.map(list => [list, [...JUNK, of(list)]])));
  for (const list of ALL_LISTS) expect(shaped[list].filter(each => each.id)).toEqual([of(list)]);
  for (const list of ALL_LISTS) expect(normalise({ [list]: { a: 1 } })[list]).toEqual([]);
});

test('known keys come first, unknown keys are kept, and normalising twice changes nothing', () => {
  const copy = { future: { a: 1 }, crew: [{ id: 'a' }], version: 2, profile: { name: 'Ada', odd: true } };
  const shaped = normalise(copy);
  expect(Object.keys(shaped)).toEqual([...Object.keys(blank()), 'future']);
  expect(shaped).toMatchObject({ version: 2, updatedAt: 0, future: { a: 1 } });
  expect(shaped.profile).toEqual({ ...blank().profile, name: 'Ada', odd: true });
  expect(normalise(shaped)).toEqual(shaped);
  expect(copy).toEqual({
    future: { a: 1 },
    crew: [{ id: 'a' }],
    version: 2,
    profile: { name: 'Ada', odd: true },
  });
});

test.each(['profile', 'calSync', 'templates', 'billing', 'priceList', 'deleted'] as const)(
  'a %s that is no object becomes blank',
  key => {
    for (const value of [null, [], 'text', 3]) expect(normalise({ [key]: value })[key]).toEqual(blank()[key]);
  },
);

test('missing or damaged calendar link fields get their defaults', () => {
  expect(normalise({ calSync: { provider: 'google', events: [] } }).calSync).toEqual({
    ...blank().calSync,
    provider: 'google',
  });
});

test('bookings need a date, shifts get breaks, and roles need a name', () => {
  const shaped = normalise({
    bookings: [{ id: 'a' }, { id: 'b', date: 20260302 }, { id: 'c', date: '2026-03-02' }],
    shifts: [{ id: 'a', start: NOW, breaks: null }],
    myRoles: [{ id: 'a', name: ' ' }, { id: 'b', name: 3 }, { id: '', name: 'Grip' }, { name: 'No id' }],
  });
  expect(shaped.bookings.map(({ id }) => id)).toEqual(['c']);
  expect(shaped.shifts).toEqual([{ id: 'a', start: NOW, breaks: [] }]);
  expect(shaped.myRoles).toEqual([{ id: '', name: 'Grip' }]);
});

test('the newest deletion marks are kept, whatever this clock says', () => {
  const others = Object.fromEntries(Array.from({ length: MARKS_KEPT - 2 }, (_, at) => [`r${at}`, NOW]));
  const marks = { ...others, old: 5, older: 4, ahead: NOW + 5 };
  vi.setSystemTime(NOW + 1e12);
  const { deleted } = normalise({ deleted: { ...marks, text: 'yesterday', none: null } });
  expect(Object.keys(deleted)).toHaveLength(MARKS_KEPT);
  expect(deleted).toMatchObject({ old: 5, ahead: NOW + 5 });
});

test('a deletion mark from no possible time is dropped, or two such marks of one record would never agree', () => {
  expect(normalise({ deleted: { a: NOW, b: Date.UTC(3001, 0) } }).deleted).toEqual({ a: NOW });
});

test.each([
  [{ script: { imported: '2026-01-02T03:04:05.000Z' } }, Date.parse('2026-01-02T03:04:05.000Z')],
  [{ script: { imported: 'once' } }, 1],
  [{ script: {} }, 1],
  [{ script: { imported: '2026-01-02' }, scriptAt: '77' }, 77],
  [{ script: null }, 0],
  [{}, 0],
])('the script of a log %j was changed at %i', (log, at) => {
  const [shaped] = normalise({ logs: [{ id: 'a', notes: [{ id: 'n' }, 'x'], ...log }] }).logs;
  expect(shaped).toMatchObject({ notes: [{ id: 'n' }], scriptAt: at });
});

describe('rented equipment stored in hires', () => {
  const booking = (hires: unknown, rentals?: unknown): Draft<Booking> =>
    ({ id: 'a', date: '2026-03-02', updatedAt: 5, hires, rentals }) as Draft<Booking>;

  test('moves to the rentals, once', () => {
    const hires = [
      { id: '1', name: '', item: '' },
      { id: '2', name: 'Ann', item: 'van' },
      {},
      { id: '3', cost: 9 },
    ];
    const moved = migrateBooking(booking(hires, [{ id: '3', item: 'Lens' }]));
    expect(moved).toEqual(booking([hires[1], {}], [{ id: '3', item: 'Lens' }, hires[0]]));
    expect(migrateBooking(moved)).toBe(moved);

    const edited = booking(hires, 'none');
    expect(splitHires(edited)).toBe(edited);
    expect(edited.rentals).toEqual([hires[0], hires[3]]);
  });

  test.each([[undefined], ['Ann'], [[]], [[null, 'text', { item: null }]]])('%j stays as it is', hires => {
    const same = booking(hires);
    expect(migrateBooking(same)).toBe(same);
  });
});
