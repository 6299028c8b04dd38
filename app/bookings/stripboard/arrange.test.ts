import { expect, test } from 'vitest';
import type { Strip } from '../../core/store/model';
import { end, scene } from '../fixtures/strips';
import { groupUnscheduled, spreadEvenly } from './arrange';

const banner = (id: string): Strip => ({ id, type: 'banner', text: '' });

test.each([
  ['six equal scenes', [8, 8, 8, 8, 8, 8], 3, '8 8 | 8 8 | 8 8 |'],
  ['a day that ends nearer its share before a scene', [4, 12, 2], 2, '4 | 12 2 |'],
  ['one that ends nearer after it', [2, 12, 4], 2, '2 12 | 4 |'],
  ['one as near either way', [3, 10, 3], 2, '3 10 | 3 |'],
  ['a scene longer than a day', [20, 2, 2], 3, '20 | | 2 2 |'],
  ['one day', [8, 3], 1, '8 3 |'],
  ['scenes without lengths', [0, 0, 0, 0, 0, 0], 3, '0 0 | 0 0 | 0 0 |'],
])('%s', (_, lengths, days, spread) => {
  const breaks = Array.from({ length: days }, (_, at) => end(`x${at}`));
  const list = spreadEvenly([...breaks, ...lengths.map((eighths, at) => scene(`s${at}`, { eighths }))]);
  expect(list.map(item => (item.type === 'scene' ? item.eighths : '|')).join(' ')).toBe(spread);
  expect(list.filter(({ type }) => type === 'break')).toEqual(breaks);
});

test('banners keep their place among the scenes, also those that were not scheduled', () =>
  expect(
    spreadEvenly([
      scene('a', { eighths: 4 }),
      banner('lunch'),
      end('x'),
      end('y'),
      scene('b', { eighths: 4 }),
      banner('move'),
    ]).map(({ id }) => id),
  ).toEqual(['a', 'x', 'lunch', 'b', 'move', 'y']));

test('unscheduled scenes are sorted by set, INT/EXT, day/night and number, and scheduled ones stay', () => {
  const list = [
    scene('day', { set: 'Z' }),
    end('x'),
    banner('lunch'),
    scene('f', { set: 'STAGE 10' }),
    scene('e', { set: 'stage 2', ie: 'INT', scene: '10' }),
    scene('d', { set: 'STAGE 2', ie: 'INT', scene: '9' }),
    scene('c', { set: 'STAGE 2', ie: 'EXT', tod: 'NIGHT' }),
    scene('b', { set: 'STAGE 2', ie: 'EXT' }),
    scene('a', { set: 'STAGE 2' }),
  ];
  const grouped = groupUnscheduled(list).map(({ id }) => id);
  expect(grouped.join(' ')).toBe('day x a b c d e f lunch');
});
