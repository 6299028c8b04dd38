/*
 * Checks that quoted text is taken out of an error message while the words around it stay.
 */
import { expect, test } from 'vitest';
import { withoutQuotes } from './without-quotes';

// The apostrophe in "Can't" opens no quotation. The last row is exactly 200 characters long, so it
// counts as cut, and everything from its first quotation mark on goes.
test.each([
  ['Failed to fetch (load.js:12)', 'Failed to fetch (load.js:12)'],
  ["TypeError: Can't read x of undefined", "TypeError: Can't read x of undefined"],
  ["Can't read properties of undefined (reading 'date')", "Can't read properties of undefined (reading “…”)"],
  [
    'Unexpected token \'J\', ..."title": Jane\'s wedding"... is not valid JSON',
    'Unexpected token “…”... is not valid JSON',
  ],
  ['No venue is called "The "Old" Mill" (venues.js:3)', 'No venue is called “…” (venues.js:3)'],
  ['“Chris’ wedding” is gone: ‘Reshoot’ too', '“…” too'],
  ["'#Chris' party' is not a valid selector", '“…” is not a valid selector'],
  ['Unexpected identifier "Jane Smith', 'Unexpected identifier “…”'],
  // The list of errors cut this one in the middle of its second quotation.
  [`"a" is not (b) "(Jane) ${'and friends '.repeat(20)}`.slice(0, 200), '“…”'],
])('%s', (line, safe) => expect(withoutQuotes(line)).toBe(safe));
