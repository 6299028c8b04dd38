import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { byId, replace, setSealed } from '../../core/store/database';
import { blank, type Booking, type Strip } from '../../core/store/model';
import { current } from '../../core/store/queries';
import { boardPlan } from '../board';
import { dayOfItem, stripsInOrder, moveToDay, saveBoard, withDays } from './board-changes';

const banner = (id: string): Strip => ({ id, type: 'banner', text: '' });
const end = (id: string): Strip => ({ id, type: 'break' });
const ids = (list: Strip[]): string => list.map(({ id }) => id).join(' ');
const board = [banner('a'), end('x'), banner('b'), end('y'), banner('c')];

const NOW = Date.parse('2026-03-02T06:00:00Z');
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: NOW });
  // Sealing keeps the store in memory, as Node has no localStorage.
  setSealed(true);
});
afterEach(() => void vi.useRealTimers());

test("a change applies to the stored board, not to the caller's stale copy", () => {
  const drawn: Booking = { id: 'b', date: '2026-03-02', endDate: '2026-03-03' };
  replace({ ...blank(), bookings: [{ ...drawn }] });
  saveBoard(drawn, its => void its.list.push(banner('a')));
  saveBoard(drawn, its => {
    its.list = moveToDay(its.list, 'a', 1);
    its.cast = ['ANA'];
  });
  const stored = current(drawn);
  expect(stored).not.toBe(drawn);
  expect(stored.board).toMatchObject({
    list: [banner('a'), end('day-1'), end('day-2')],
    cast: ['ANA'],
    updatedAt: NOW + 1,
  });

  Object.assign(stored, { board: { ...stored.board, editedAt: 5 } });
  saveBoard(drawn, () => {});
  expect(byId('bookings', 'b')?.board).not.toHaveProperty('editedAt');
});

test('reordering keeps unlisted strips and skips deleted ids', () =>
  expect(ids(stripsInOrder(board, ['b', 'gone', 'x', 'a', 'b']))).toBe('b x a y c'));

test.each([
  ['c', 1, 'a c x b y'],
  ['a', 2, 'x b a y c'],
  ['a', 0, 'x b y c a'],
  ['a', 3, 'x b y c a'],
  ['gone', 1, 'a x b y c'],
])('"%s" moved to day %i', (id, day, order) => expect(ids(moveToDay(board, id, day))).toBe(order));

test('a day that two devices add has one id, and never that of a day on the board', () => {
  expect(ids(withDays(board, 2))).toBe('a x b y day-3 day-4 c');
  expect(ids(withDays([end('day-2'), end('day-3')], 1))).toBe('day-2 day-3 day-4');
});

test('a strip is found in its day', () => {
  const plan = boardPlan({ id: 'b', date: '', board: { list: board } });
  expect(['a', 'b', 'c', 'gone'].map(id => dayOfItem(plan, id))).toEqual([1, 2, 0, 0]);
});
