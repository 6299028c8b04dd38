import { expect, test } from 'vitest';
import type { SceneStrip, Strip } from '../../core/store/model';
import { boardFrom } from './board';
import { shoot } from './fixtures/shoot';

/*
 * Boards are written as words: "|" ends a day, "4" is scene 4, "!x" a banner, and "own" starts a strip of the user's.
 * A strip's id is its word on the old board, so "5<4" in a result is scene 5 with the id and notes of scene 4.
 */
function stored(board: string): Strip[] {
  let day = 0;
  const blank = { ie: '', set: '', tod: '', dn: '', desc: '', cast: [], eighths: 0 } as const;
  return board.split(' ').map(id => {
    if (id === '|') return { id: `break${++day}`, type: 'break' };
    if (id.startsWith('!')) return { id, type: 'banner', text: id };
    return { id, type: 'scene', scene: id, ...blank, notes: id };
  });
}

const link = (board: string) =>
  shoot({
    scenes: board.split('|').map((day, index) => ({
      n: index + 1,
      items: (day.match(/\S+/g) ?? []).map(word =>
        word.startsWith('!') ? { banner: word } : { scene: word },
      ),
    })),
  });

test.each([
  ['swapped scenes are found by number', '1 2 |', '2 1', '2<2 1<1 |'],
  ['a renumbered scene is found by place', '1 2 |', '1 2A', '1<1 2A<2 |'],
  ['a new scene does not take the notes of the one it pushed down', '1 2 |', '9 1 2', '9 1<1 2<2 |'],
  ['a reworded banner is found by place, but never as a scene', '!a !b |', '!c 3', '!c<!a 3 |'],
  ['a scene follows to another day, and a missing one goes', '1 2 | |', '| 2', '| 2<2 |'],
  ['the user’s strips end their day and take no place', 'own 1 | 2 |', '1A | 2', '1A<1 own<own | 2<2 |'],
  [
    'the user’s strips of a day that is gone become unscheduled',
    '| own1 | own2',
    '1',
    '1 | own1<own1 own2<own2',
  ],
  ['unscheduled strips stay so when a day is added', '1 | own 7', '1 | 8', '1<1 | 8 | own<own'],
  ['an unscheduled strip of the link is found by number', '| 7', '7', '7<7 |'],
])('%s', (_, before, incoming, expected) => {
  const old = stored(before);
  const merged = boardFrom(link(incoming), 1, { list: old, cast: [] }, id => !id.startsWith('own'));
  const words = merged?.board.list.map(strip => {
    if (strip.type === 'break') return '|';
    const known = old.some(({ id }) => id === strip.id);
    if (strip.type === 'scene') expect(strip.notes).toBe(known ? strip.id : '');
    return (strip.type === 'scene' ? strip.scene : strip.text) + (known ? `<${strip.id}` : '');
  });
  expect(words?.join(' ')).toBe(expected);
});

test('every shoot day gets a break with a free id, and the cast only grows', () => {
  const scene = { scene: '1', cast: ['Mara', 'Jo'], pages: '1 3/8', kind: 'sb-ext-night' };
  const scenes = [
    { n: 400, items: [scene] },
    { n: 2, items: [{ banner: '' }, scene] },
  ];
  const list: Strip[] = [...stored('|'), { id: 'day-2', type: 'banner', text: 'Mine' }];
  const merged = boardFrom(shoot({ scenes }), 3, { list, cast: ['Jo', 'Extra'] }, () => false);
  expect(merged?.board.list).toMatchObject([
    { id: 'break1' },
    { id: merged?.strips[0], dn: 'N', eighths: 11 },
    { type: 'break', id: expect.not.stringContaining('day-') as string },
    { id: 'day-3' },
    { id: 'day-2', text: 'Mine' },
  ]);
  expect(merged?.board.cast).toEqual(['Jo', 'Extra', 'Mara']);
});

test('a link without strips leaves the board alone', () => {
  expect(
    boardFrom(shoot({ scenes: [{ n: 1, items: [{ banner: '' }] }] }), 1, undefined, () => true),
  ).toBeUndefined();
});

test('a strip keeps what the user corrected, and follows what the link changes', () => {
  const link = (changes: object, banner = 'Lunch') =>
    shoot({
      scenes: [
        {
          n: 1,
          items: [
            { scene: '4', set: 'QUAY', tod: 'Dawn', cast: ['Mara'], pages: '1', ...changes },
            { scene: '5', set: 'BOAT' },
            { banner },
          ],
        },
      ],
    });
  const first = boardFrom(link({}), 1, undefined, () => false)!;
  const [scene, other, lunch, end] = first.board.list as [SceneStrip, SceneStrip, Strip, Strip];
  const corrected = { ...scene, scene: '4A', tod: '', cast: ['Maria'], eighths: 12, notes: 'Wind' };
  const old = { list: [other, corrected, { ...lunch, text: 'Late lunch' } as Strip, end], cast: ['Maria'] };
  const next = (changes: object, banner?: string) =>
    boardFrom(link(changes, banner), 1, old, () => true, new Map(first.sent))!.board;

  expect(next({})).toMatchObject({
    list: [corrected, other, { id: lunch.id, text: 'Late lunch' }, end],
    cast: ['Maria'],
  });
  expect(next({ set: 'PIER', pages: '2', tod: 'Dusk' }, 'Tea').list).toMatchObject([
    { ...corrected, set: 'PIER', eighths: 16, tod: 'Dusk' },
    other,
    { id: lunch.id, text: 'Tea' },
    end,
  ]);
});
