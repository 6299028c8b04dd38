/*
 * Dispatches one Enter with key code 229 and one with 13; the capturing listener on window stops
 * the first before document hears it, leaving one call.
 */
import { expect, test, vi } from 'vitest';
import { ignoreImeEnter } from './ime-enter';

test('only the Enter that ends the typing of a Japanese word is kept from the page', () => {
  ignoreImeEnter();
  const pressed = vi.fn();
  document.addEventListener('keydown', pressed);
  for (const keyCode of [229, 13])
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', keyCode, bubbles: true }));
  expect(pressed).toHaveBeenCalledOnce();
});
