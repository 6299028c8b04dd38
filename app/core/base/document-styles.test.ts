/*
 * Reads the selectors back out of the generated CSS and checks where the prefix lands. This relies
 * on `docCss` writing one rule per line.
 */
import { expect, test } from 'vitest';
import { docCss } from './document-styles';

const selectors = (prefix: string): string[] =>
  docCss(prefix)
    .split('\n')
    .flatMap(rule => rule.slice(0, rule.indexOf('{')).split(','));

test('under a prefix, no rule reaches outside its element', () => {
  const [first, ...rest] = selectors('.paper ');
  expect(first).toBe('.paper');
  expect(rest.filter(selector => !selector.startsWith('.paper '))).toEqual([]);
  // "th,td" is one entry in the rules. If only its start got the prefix, "td" would style the
  // whole page.
  expect(rest).toEqual(expect.arrayContaining(['.paper th', '.paper td']));
});

test('without a prefix, the first rule styles the body', () => {
  expect(selectors('').slice(0, 2)).toEqual(['body', '.cs-doc']);
});
