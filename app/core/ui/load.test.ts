/*
 * Checks that two overlapping taps share one fetch, the second resolving to undefined, and that a
 * later tap gets the cached result.
 */
import { expect, test, vi } from 'vitest';
import { onUse } from './load';

test('tapped again while it is fetched, a part is given once, and then to every tap', async () => {
  const fetch = vi.fn(() => Promise.resolve('the form'));
  const form = onUse('the form', fetch);
  expect(await Promise.all([form(), form()])).toEqual(['the form', undefined]);
  expect(await form()).toBe('the form');
  expect(fetch).toHaveBeenCalledOnce();
});
