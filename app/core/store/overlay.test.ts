/*
 * Runs `applyEdits` on a table of small three-way merges. A difference between the opened and the
 * user's value marks an edit by the user, and one between the opened and the stored value marks a
 * change made elsewhere. The shape of the value picks the merge: arrays go entry by entry and
 * objects key by key, while an edited value of another kind, or an object with `lat`, is taken
 * whole from the user.
 */
import { expect, test } from 'vitest';
import { applyEdits } from './overlay';

/**
 * Each case: its title, the value that the form opened with, the user's value, the stored value, and the expected
 * result.
 */
const CASES: [string, before: unknown, after: unknown, stored: unknown, result: unknown][] = [
  ['a value left alone stays as others set it', 'old', 'old', 'theirs', 'theirs'],
  ['a changed value is the person’s', 'old', 'mine', 'theirs', 'mine'],
  ['ids that others added or took off stay so', ['a', 'b'], ['b', 'c'], ['a', 'new'], ['c', 'new']],
  ['ids that were never shown stay', ['a'], ['a', 'b'], ['gone', 'a'], ['a', 'b', 'gone']],
  [
    'lines keep the person’s order, and the lines of others',
    [{ date: '1' }, { date: '2' }],
    [{ date: '1', start: '09:00' }, { date: '2' }],
    [{ date: '1' }, { date: '2' }, { date: '3' }],
    [{ date: '1', start: '09:00' }, { date: '2' }, { date: '3' }],
  ],
  [
    'a line changed by others stays so',
    [
      { id: 'a', name: 'A' },
      { id: 'b', name: 'B' },
    ],
    [
      { id: 'a', name: 'A' },
      { id: 'b', name: 'mine' },
    ],
    [
      { id: 'a', name: 'theirs' },
      { id: 'b', name: 'theirs' },
    ],
    [
      { id: 'a', name: 'theirs' },
      { id: 'b', name: 'mine' },
    ],
  ],
  [
    'a line that both changed is there once, with both changes',
    [{ name: 'Jo' }, { name: 'Kim' }],
    [{ name: 'Jo', phone: '1' }, { name: 'Kim' }],
    [
      { name: 'Jo', email: 'jo@example.com' },
      { name: 'Kim', phone: '2' },
    ],
    [
      { name: 'Jo', phone: '1', email: 'jo@example.com' },
      { name: 'Kim', phone: '2' },
    ],
  ],
  [
    'of lines with one name, none is lost',
    [{ name: 'Extra', phone: '1' }, { name: 'Extra' }],
    [{ name: 'Extra', phone: '1' }, { name: 'Extra' }, { phone: '5' }],
    [{ name: 'Extra', phone: '1' }, { name: 'Extra', phone: '2' }, { phone: '6' }],
    [{ name: 'Extra', phone: '1' }, { name: 'Extra', phone: '2' }, { phone: '5' }, { phone: '6' }],
  ],
  ['the last line goes', [{ name: 'A' }], [], [{ name: 'A' }, { name: 'B' }], [{ name: 'B' }]],
  [
    'lines that only the form gave an id can go, and the others are stored as before',
    [
      { id: 'Jo', name: 'Jo' },
      { id: 'Kim', name: 'Kim' },
      { id: '', name: '', phone: '5' },
      { id: 'Li', name: 'Li' },
    ],
    [
      { id: 'Kim', name: 'Kim' },
      { id: 'Li', name: 'Liam' },
    ],
    [
      { id: undefined, name: 'Jo' },
      { name: 'Kim', phone: 'theirs' },
      { name: '', phone: '5' },
      { name: 'Li' },
    ],
    [
      { name: 'Kim', phone: 'theirs' },
      { id: 'Li', name: 'Liam' },
    ],
  ],
  [
    'a line that others changed stays, although the person removed it',
    [{ id: '1', date: '1' }],
    [],
    [{ date: '1', start: 'theirs' }],
    [{ date: '1', start: 'theirs' }],
  ],
  ['quantities go by their items', { a: 2, b: 3 }, { a: 4 }, { a: 2, b: 3, c: 5 }, { a: 4, c: 5 }],
  [
    'a position is one value',
    { lat: 1, lon: 2 },
    { lat: 1, lon: 3 },
    { lat: 50, lon: 60 },
    { lat: 1, lon: 3 },
  ],
  ['a position can go', { lat: 1, lon: 2 }, null, { lat: 1, lon: 2 }, null],
  ['a list of what had none', [], ['a'], undefined, ['a']],
];

// `other` is in neither the opened nor the user's values, so it must come out as 1: the merge
// loops over the keys of the user's values only. In the case of added and removed ids, "b" is
// unedited but no longer stored, so it goes; "c" is the user's own; "a" is stored as the form
// showed it, so its removal holds; "new" was never shown, so it follows at the end. `toEqual`
// ignores undefined properties, so no case tells a missing `id` from an undefined one.
test.each(CASES)('%s', (_, before, after, stored, result) => {
  expect(applyEdits({ value: stored, other: 1 }, { value: before }, { value: after })).toEqual({
    value: result,
    other: 1,
  });
});
