import { expect, test } from 'vitest';
import { buildScript, textToLines } from '../../formats/scripts/script';
import { analyse } from '../script-lines';
import { align, alignAnywhere, tokensOf, wordsOf } from './align';

const SCRIPT = `Welcome to the brewery. We opened it 3 years ago, in an old well-known boathouse.
[she pours a glass]
Every batch takes 21 days, and every complete cask is tasted before it leaves the organization.
Café owners from the whole valley come here on Fridays to collect their barrels.`;
const tokens = tokensOf(analyse(buildScript('', textToLines(SCRIPT))));
/** Returns the script's word at which the talent is taken to be. */
const heard = (words: string, from = 0): string | undefined => tokens[align(tokens, from, wordsOf(words))]?.w;

test('words are compared without accents, apostrophes and directions', () => {
  expect(wordsOf('The [loud] café’s 07 well-known 21 rock’n’roll—bars')).toEqual([
    'the',
    'cafes',
    'seven',
    'well',
    'known',
    '21',
    'rocknroll',
    'bars',
  ]);
});

test.each([
  ['the words in order', 'welcome to the brewery', 0, 'brewery'],
  ['a number', 'we opened it three', 0, 'three'],
  ['a spelling', 'leaves the organisation', 20, 'organization'],
  ['half a word', 'and every compl', 14, 'complete'],
  ['a slip at the end', 'to the brewery um', 0, 'brewery'],
  ['an extra word', 'we opened it um three years', 0, 'years'],
  ['a skipped word', 'in an well known boathouse', 6, 'boathouse'],
  ['a repeated sentence', 'we opened it', 7, 'it'],
  ['a skipped line', 'café owners from the whole valley', 12, 'valley'],
  ['words from elsewhere', 'completely different sentence entirely', 0, undefined],
  ['words too far ahead', 'collect their barrels', 0, undefined],
  ['words too far behind', 'welcome to the brewery', 20, undefined],
  ['two common words further ahead', 'every batch', 0, undefined],
  ['nothing', '', 0, undefined],
])('%s', (_, words, from, expected) => expect(heard(words, from)).toBe(expected));

test('the nearer of two places wins', () => {
  const twice = wordsOf(`take it from here ${'and so on '.repeat(8)} take it from here`).map(
    (w, k, { length: n }) => ({ w, id: 'a', k, n }),
  );
  expect(align(twice, 0, ['it', 'from', 'here'])).toBe(3);
  expect(align(twice, 26, ['it', 'from', 'here'])).toBe(twice.length - 1);
});

test('six words in a row are found anywhere in the script', () => {
  const place = (words: string, from: number): string | undefined =>
    tokens[alignAnywhere(tokens, from, wordsOf(words))]?.w;
  expect(place('here on fridays to collect their barrels', 0)).toBe('barrels');
  expect(place('welcome to the brewery we opened it', 40)).toBe('it');
  expect(place('to the brewery we opened', 40)).toBeUndefined();
});

test('Japanese is split into words', () =>
  expect(wordsOf('今日は、いい天気ですね。')).toEqual(wordsOf('今日 は いい 天気 です ね')));
