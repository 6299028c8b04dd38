/** Sealing keeps the store in memory, as Node has no localStorage. */
import { beforeEach, expect, test } from 'vitest';
import { byId, replace, setSealed } from '../../core/store/database';
import { blank, type Booking, type Draft, type SceneStrip } from '../../core/store/model';
import { boardPlan } from '../board';
import { scene } from '../fixtures/strips';
import { applyShotImport } from './shot-import';
import { parseShotList } from './shot-list';

beforeEach(() => setSealed(true));

const strip = (number: string, parts: Partial<Draft<SceneStrip>> = {}): SceneStrip =>
  scene(`s${number}`, { scene: number, ie: 'INT', set: 'KITCHEN', eighths: 9, ...parts });

const have = (...strips: SceneStrip[]): void =>
  replace({
    ...blank(),
    bookings: [
      { id: 'b', date: '2026-03-02', ...(strips.length && { board: { list: strips, cast: ['ANA'] } }) },
    ],
  });
const stored = (): Booking => byId('bookings', 'b') as Booking;
const take = (text: string): object => applyShotImport({ id: 'b' }, parseShotList(text));
/** Lists the strips as "12 KITCHEN". `shots` lists the shots as "12: Wide". */
const scenes = (): string[] => boardPlan(stored()).scenes.map(({ scene, set }) => `${scene} ${set}`);
const shots = (): string[] => (stored().shots ?? []).map(({ scene, text }) => `${scene}: ${text}`);

test('scenes that the board lacks are put on it, to be checked', () => {
  have(strip('30'));
  expect(
    take('Loose\nScene 40\nWide\nClose\nINT. BAR\nOne\nEXT. QUAY - NIGHT\nTwo\nint. bar - day\nThree'),
  ).toEqual({
    shots: 6,
    scenes: 3,
  });
  expect(scenes()).toEqual(['30 KITCHEN', '40 ', '31 BAR', '32 QUAY']);
  expect(shots()).toEqual(['40: Wide', '40: Close', '31: One', '32: Two', '31: Three', 'undefined: Loose']);
  expect(boardPlan(stored()).scenes[1]).toEqual(
    strip('40', {
      id: expect.any(String) as string,
      set: '',
      tod: 'DAY',
      desc: 'Wide',
      eighths: 1,
      notes: 'From the shot list: check the time of day and the pages.',
    }),
  );
  expect(stored().board?.cast).toEqual(['ANA']);
  take('Scene 50');
  expect(stored().shotImportReview).toEqual({ at: expect.any(Number) as number, scenes: 4 });
});

test.each([
  ['lends its number', 'DAY', 'INT. Kitchen - DAY', '7: Wide', 1],
  ['with another time is another scene', 'NIGHT', 'INT. KITCHEN - DAY', '8: Wide', 2],
  ['without a time fits any', '', 'INT. KITCHEN - DAY', '7: Wide', 1],
  ['and a day of the story matches', 'DAY 2', 'INT. KITCHEN - DAY', '7: Wide', 1],
  ['does not match an exterior heading', 'DAY', 'EXT. KITCHEN - DAY', '8: Wide', 2],
])('a strip with the same set %s', (_, tod, heading, shot, count) => {
  have(strip('7', { tod }));
  take(`${heading}\nWide`);
  expect(shots()).toEqual([shot]);
  expect(scenes()).toHaveLength(count);
});

test('a matching strip without a number gets the next free one', () => {
  have(strip('A12', { set: 'BAR' }), strip(''));
  expect(take('INT. KITCHEN - DAY\nWide\nScene 13\nClose')).toEqual({ shots: 2, scenes: 1 });
  expect(scenes()).toEqual(['A12 BAR', '14 KITCHEN', '13 ']);
  expect(shots()).toEqual(['14: Wide', '13: Close']);
});

test('shots alone leave the board as it is', () => {
  have();
  expect(take('Wide\nClose')).toEqual({ shots: 2, scenes: 0 });
  expect(stored()).not.toHaveProperty('board');
  expect(stored()).not.toHaveProperty('shotImportReview');
});
