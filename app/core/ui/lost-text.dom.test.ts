/*
 * Types into an input, replaces its page mid-sentence, and checks that the next keys land in the
 * card that keeps the text.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { h } from '../base/element';
import { keepLostText } from './lost-text';
import { redrawKeeping } from './redraw';

test('a sentence goes on in the card, even if its page gives it back while being replaced', async () => {
  const input = h('input', { 'aria-label': 'What happens' });
  const main = h('main', { id: 'page' }, h('h1', null, 'Call sheet'), input);
  document.body.replaceChildren(main);
  await userEvent.click(input);
  await userEvent.keyboard('Lunch');
  redrawKeeping(main, () => {
    // The card takes the focus in a microtask, which can't run until this synchronous callback has
    // returned.
    keepLostText(input.value, 'Call sheet');
    main.replaceChildren(h('h1', null, 'Bookings'));
  });
  await userEvent.keyboard(' at one');
  await expect.element(page.getByRole('textbox', { name: 'Call sheet' })).toHaveValue('Lunch at one');
});
