/*
 * Checks the word that the search card uses as its example. searchWord and aroundSteps read the
 * same store, so each row fills it once and compares both.
 */
import { beforeEach, expect, test } from 'vitest';
import { replace, setSealed } from '../../../core/store/database';
import { blank } from '../../../core/store/model';
import { aroundSteps, searchWord } from './around';

beforeEach(() => {
  // Node has no localStorage, and a sealed store doesn't write to it.
  setSealed(true);
});

// The third row's title has no letters or digits, so the crew's name is used. The last row has no
// word at all.
test.each([
  { title: '“Smith” & Sons film', word: 'Smith' },
  { title: ' — (2nd) unit', word: '2nd' },
  { title: '***', name: 'Élodie Brun', word: 'Élodie' },
  { title: '***', word: '' },
])('the search looks for “$word”', ({ title, name, word }) => {
  replace({
    ...blank(),
    bookings: [{ id: 'b', date: '2026-03-02', title }],
    crew: name ? [{ id: 'c', name }] : [],
  });
  expect(searchWord()).toBe(word);
  const text = aroundSteps().find(step => step.title === 'What comes back')?.text;
  expect(text?.startsWith(word ? `Here Zarn has looked for “${word}”, ` : 'Results')).toBe(true);
});
