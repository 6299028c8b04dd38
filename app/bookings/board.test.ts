import { describe, expect, test } from 'vitest';
import type { Board, Booking, Strip } from '../core/store/model';
import {
  boardOf,
  boardPlan,
  castNumbers,
  dnOf,
  fmtEighths,
  hasScheduled,
  ieOf,
  LONGEST_SHOOT,
  parseEighths,
  shootDayCount,
  stripClass,
} from './board';
import { end, scene } from './fixtures/strips';

const booking = (parts: object = {}): Booking => ({ id: 'b', date: '2026-03-28', ...parts });

test.each([
  [booking({ endDate: '2026-03-30' }), 3],
  [booking({ endDate: '2026-03-01' }), 1],
  [booking({ date: '' }), 1],
  [null, 1],
])('the shoot days of %j are %i', (its, days) => expect(shootDayCount(its)).toBe(days));

describe('a board', () => {
  test('starts with the shoot days of its booking, unless an empty one is stored', () => {
    const plan = boardPlan(booking({ endDate: '2026-03-30' }));
    expect(plan.list.map(({ id }) => id)).toEqual(['day-1', 'day-2', 'day-3']);
    expect(plan.days.map(({ date }) => date)).toEqual(['2026-03-28', '2026-03-29', '2026-03-30']);
    expect(plan).toMatchObject({ pool: [], scenes: [], eighths: 0, unscheduled: 0 });
    expect(boardPlan(booking({ board: { list: [] } })).days).toEqual([]);
    expect(boardOf(undefined)).toEqual({ list: [end('day-1')], cast: [], updatedAt: 0 });
  });

  test('caps its default days when a mistyped year makes the shoot last centuries', () => {
    expect(boardOf(booking({ endDate: '2206-03-30' })).list).toHaveLength(LONGEST_SHOOT);
  });

  test('repairs malformed stored strips and cast names', () => {
    const list = [
      { id: 'a', type: 'note', eighths: '2.6', dn: 'd', scene: 12, cast: ['TOM', '', null, 7], extra: 1 },
      { id: 'a', type: 'banner', text: 'Twice' },
      { type: 'scene' },
      null,
      'text',
      { id: 'b', type: 'banner' },
      { id: 'c', type: 'scene', eighths: -4, dn: 'N', cast: 'TOM', desc: { toString: 1 } },
      { id: 'd', type: 'break', text: 'x' },
      { id: 'e', eighths: 'two' },
    ];
    const board = { list, cast: ['ANA', 'TOM', '', 'ANA'], updatedAt: '5' } as unknown as Board;
    expect(boardOf(booking({ board }))).toEqual({
      list: [
        scene('a', { scene: '12', eighths: 3, cast: ['TOM', '7'] }),
        { id: 'b', type: 'banner', text: '' },
        scene('c', { dn: 'N', desc: '{"toString":1}' }),
        end('d'),
        scene('e'),
      ],
      cast: ['ANA', 'TOM'],
      updatedAt: 5,
    });
    expect(boardOf(booking({ board: { list: 'x' } })).list).toEqual([end('day-1')]);
  });

  test('is laid out by day, with what follows the last day not scheduled', () => {
    const [s1, s2, s3] = [scene('1', { eighths: 3 }), scene('2', { eighths: 8 }), scene('3', { eighths: 1 })];
    const lunch: Strip = { id: 'l', type: 'banner', text: 'Lunch' };
    const its = booking({ board: { list: [s1, end('x'), s2, end('y'), s3, lunch] } });
    expect(boardPlan(its)).toMatchObject({
      days: [
        { n: 1, of: 2, date: '2026-03-28', items: [s1], eighths: 3, scenes: 1, breakId: 'x' },
        { n: 2, of: 2, date: '', items: [s2], eighths: 8, scenes: 1, breakId: 'y' },
      ],
      pool: [s3, lunch],
      scenes: [s1, s2, s3],
      eighths: 12,
      unscheduled: 1,
    });
    expect(hasScheduled(its)).toBe(true);
    expect(hasScheduled(booking({ board: { list: [lunch, end('x'), s1] } }))).toBe(false);
  });
});

test('cast numbers follow the order of the cast list', () =>
  expect(castNumbers(['TOM', 'ANA', 'ZED'], ['ANA', 'TOM'])).toEqual([1, 2]));

test.each([
  ['int./ext.', 'I/E'],
  ['EXT/INT', 'I/E'],
  ['i / e', 'I/E'],
  ['Interior', 'INT'],
  ['Exterior', 'EXT'],
  ['EST', ''],
])('%s is read as "%s"', (ie, read) => expect(ieOf({ ie })).toBe(read));

test.each([
  [{ ie: 'I/E', tod: 'DAY' }, 'sb-ext-day'],
  [{ tod: 'dusk' }, 'sb-int-night'],
  [{ ie: 'EXT', tod: 'MIDNIGHT' }, 'sb-ext-night'],
  [{ tod: 'NIGHT', dn: 'D' as const }, 'sb-int-day'],
  [{ tod: 'DAY', dn: 'N' as const }, 'sb-int-night'],
])('a strip of %j has the colour %s', (parts, colour) => {
  expect(stripClass(scene('a', parts))).toBe(colour);
  expect(colour).toContain(dnOf(scene('a', parts)));
});

test.each([
  [0, '0/8'],
  [2.6, '3/8'],
  [8, '1'],
  [11, '1 3/8'],
  [16, '2'],
  [-3, '0/8'],
  [NaN, '0/8'],
])('%d eighths are written "%s"', (eighths, words) => expect(fmtEighths(eighths)).toBe(words));

test.each([
  ['1 3/8 pages', 11],
  ['1-3/8', 11],
  ['11 / 8', 11],
  ['2 page', 16],
  ['1.5', 12],
  ['1,5', 12],
  ['0.1', 1],
  ['Pages', 0],
  [' ', 0],
  ['1/4', null],
  ['1.5.2', null],
  ['.', null],
  ['abc', null],
])('"%s" is %s eighths', (typed, eighths) => expect(parseEighths(typed)).toBe(eighths));
