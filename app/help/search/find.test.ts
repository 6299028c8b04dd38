import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { todayISO } from '../../core/base/dates';
import { changeRecord, replace, setSealed } from '../../core/store/database';
import type { Draft, Database } from '../../core/store/model';
import { find, fresh } from './find';
import { everything } from './fixtures/everything';

// Node has no localStorage, and a sealed store doesn't write to it.
beforeAll(() => setSealed(true));
afterEach(() => vi.restoreAllMocks());

const kinds = (query: string): string[] => find(query).results.map(({ entry }) => entry.kind);

test('every kind of record can be found by any of its texts', () => {
  replace(everything());
  const best = (query: string): unknown[] => {
    const [result] = find(query).results;
    return [result?.entry.kind, result?.used[0]?.label, result?.at];
  };
  expect(best('petra')).toEqual(['booking', 'Contact', 'bk-stakeholders']);
  expect(best('467055')).toEqual(['booking', 'Contact', 'bk-stakeholders']);
  expect(best('tide waited')).toEqual(['booking', 'Checklist', 'bk-work']);
  expect(best('ferry')).toEqual(['booking', 'Budget', 'bk-budget']);
  expect(best('q-0012')).toEqual(['quote', 'Number', undefined]);
  expect(best('breakfast')).toEqual(['callsheet', 'Schedule', undefined]);
  expect(best('fog')).toEqual(['strips', 'Scene', '"]strip']);
  expect(best('cinematographer')).toEqual(['crew', 'Also called', undefined]);
  expect(best('fungus')).toEqual(['gear', 'Service log', 'service']);
  expect(best('drones needs approval')).toEqual(['venue', 'Equipment rules', undefined]);
  expect(best('buoy')).toEqual(['log', 'Note', { note: 'note200' }]);
  expect(best('gutters')).toEqual(['log', 'Script', { para: 'para180' }]);
  expect(best('mooring')).toEqual(['template', 'Shot', undefined]);
  expect(best('vests')).toEqual([
    'checklists',
    'Confirmed',
    { type: 'template', stage: 'Confirmed', line: 'Pack the life vests' },
  ]);
  expect(best('safety boat')).toEqual(['pricelist', 'Boats', { line: 'price222' }]);
  expect(kinds('lighthouse')).toEqual(['booking', 'invoice', 'callsheet', 'strips', 'quote', 'log']);
  expect(kinds(todayISO())).toEqual(['booking', 'invoice', 'quote']);
  for (const word of ['unknown', 'false']) expect(kinds(word), word).toEqual([]);
});

test('the second line says what the thing is', () => {
  replace(everything());
  const metas = Object.fromEntries(fresh().entries.map(({ kind, meta }) => [kind, meta]));
  expect(metas).toMatchObject({
    strips: expect.stringMatching(/^Stripboard · 241 scenes · .+ → .+/),
    callsheet: expect.stringMatching(/^Call sheet · .+ · Draft$/),
    kit: 'Kit · 1 item',
    venue: 'Pier 4, Harbour Road',
    policy: 'Harbourside Mutual · #PL-5510',
    log: 'Lighthouse film · 240 notes · script',
  });
});

test('what holds only defaults is left out', () => {
  const data = everything() as Draft<Database>;
  data.bookings = [
    {
      id: 'a',
      date: '2026-01-01',
      callSheet: { include: { kit: false } },
      board: { list: [{ id: 'd', type: 'break' }] },
    },
  ];
  replace({
    ...data,
    logs: [],
    billing: { updatedAt: 1 },
    priceList: { list: null, region: '', updatedAt: 1 },
  });
  expect(fresh().groups).toEqual(['bookings', 'crew', 'gear', 'venues', 'insurance', 'me', 'settings']);
  expect(fresh().entries[0]).toMatchObject({ title: 'Untitled' });
});

test('a damaged record costs only itself', () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const data = everything();
  replace({
    ...data,
    bookings: [{ id: 'bad', title: 'Broken', date: '2026-01-01', shots: 5 as never }, ...data.bookings],
  });
  expect(kinds('broken')).toEqual([]);
  expect(kinds('lighthouse')).toHaveLength(6);
  expect(log).toHaveBeenCalledOnce();
});

test('after midnight, the nearest booking is the one nearest to the new day', () => {
  vi.useFakeTimers({ now: new Date(2026, 5, 10, 23, 59) });
  const bookings = [9, 12].map(day => ({
    id: `${day}`,
    title: 'Film',
    date: `2026-06-${String(day).padStart(2, '0')}`,
  }));
  replace({ ...everything(), bookings });
  const first = (): string | undefined => find('film').results[0]?.entry.id;
  expect(first()).toBe('9');
  vi.setSystemTime(new Date(2026, 5, 11, 0, 1));
  expect(first()).toBe('12');
  vi.useRealTimers();
});

test('a change is found at once, and without one the index is kept', () => {
  replace(everything());
  const before = fresh();
  expect(fresh()).toBe(before);
  changeRecord('venues', 'venue', venue => void (venue.name = 'Windmill'));
  expect(kinds('windmill')).toEqual(['venue']);
});
