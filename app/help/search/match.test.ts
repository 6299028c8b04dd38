import { expect, test } from 'vitest';
import { entry, field, type SearchEntry } from './entry';
import { fold, ranges } from './fold';
import { matchEntries, termsOf } from './match';

test.each([
  ['CAFÉ', 'cafe'],
  ['Łódź', 'lodz'],
  ['Æon', 'aeon'],
  ['Straße', 'strasse'],
  ['Søren’s “cut”', 'soren\'s "cut"'],
  ['ΟΔΟΣ', 'οδοσ'],
  [12, '12'],
  [undefined, ''],
])('%s is compared as %s', (text, folded) => expect(fold(text)).toBe(folded));

test.each([
  ['Café Straße', 'strasse', ['Straße']],
  ['Straße', 's', ['S', 'ß']],
  ['Cafe\u0301 noir', 'cafe', ['Cafe\u0301']],
  ['Æon, æon', 'e', ['Æ', 'æ']],
  ['Samsam', 'sam samsa', ['Samsam']],
  ['🎬 Łódź', 'lodz', ['Łódź']],
  ['Nothing', 'x', []],
])('in %s, %s marks %j', (text, query, marked) => {
  const words = query.split(' ');
  expect(ranges(text, words).map(([start, end]) => text.slice(start, end))).toEqual(marked);
});

test('a query becomes up to eight different words, with the digits of phone numbers', () => {
  const words = (query: string): string[] => termsOf(query).map(({ t }) => t);
  expect(words('  Rivera, - (sam) SAM\tsám ')).toEqual(['rivera', 'sam']);
  expect(words('a b c d e f g h i j')).toHaveLength(8);
  expect(words('… ?! ')).toEqual([]);
  // A pasted ruler must not freeze the page.
  const ruler = `a${'-'.repeat(1e6)}b`;
  expect(words(ruler)[0] === ruler).toBe(true);
  expect(['555-0101', '+44', 'R5-100'].map(query => termsOf(query)[0]?.d)).toEqual(['5550101', '', '']);
});

const person = (name: string, more: Partial<SearchEntry> = {}, phone = ''): SearchEntry => ({
  ...entry(
    { group: 'crew', kind: 'crew', id: name, icon: '', title: name, meta: '' },
    field('Name', name, 100),
    field('Phone', phone, 50, { tel: phone }),
    field('Notes', 'Drives, and knows sam', 20, { at: 'notes' }),
  )!,
  ...more,
});
const found = (query: string, ...entries: SearchEntry[]): [string, number][] =>
  matchEntries(entries, termsOf(query)).map(({ entry, score }) => [entry.id, score / 100]);

test('whole fields come before starts, words and parts of words', () => {
  const people = [person('Osama'), person('Ann Sampson'), person('Samira'), person('Sam')];
  expect(found('sam', ...people)).toEqual([
    ['Sam', 160],
    ['Samira', 135],
    ['Ann Sampson', 115],
    ['Osama', 100],
  ]);
});

test('every word must be there, and a phone number is found by its digits', () => {
  const jo = person('Jo Smith', {}, '+1 555 0101');
  expect(found('smith drives', jo)).toEqual([['Jo Smith', 115 + 27]]);
  expect(found('smith rides', jo)).toEqual([]);
  expect(found('5550101', jo)).toEqual([['Jo Smith', 50]]);
  expect(found('50', jo)).toEqual([]);
});

test('equal scores are ordered by nearness, then by title, then as they were', () => {
  const at = (id: string, near: number, place = 0): SearchEntry => person('Sam', { id, near, place });
  const ids = found(
    'sam',
    at('b', Infinity, 1),
    at('a', Infinity),
    at('a2', Infinity),
    at('far', 9),
    at('near', 3),
  );
  expect(ids.map(([id]) => id)).toEqual(['near', 'far', 'a', 'a2', 'b']);
});

test('the place inside a record comes from the first word that has one', () => {
  const [result] = matchEntries([person('Jo')], termsOf('jo drives'));
  expect([result?.at, result?.used.map(({ label }) => label)]).toEqual(['notes', ['Name', 'Notes']]);
});

test('of several notes, the one that holds more of the words is opened', () => {
  const notes = ['Door slams', 'Plane passes', 'Door squeaks'].map(text =>
    field('Note', text, 35, { at: { note: text } }),
  );
  const log = entry({ group: 'tcnotes', kind: 'log', id: 'log', icon: '', title: 'A', meta: '' }, ...notes)!;
  const [result] = matchEntries([log], termsOf('door squeaks'));
  expect([result?.at, result?.used]).toEqual([{ note: 'Door squeaks' }, [notes[2]]]);
});
