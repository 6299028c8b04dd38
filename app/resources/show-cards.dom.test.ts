/*
 * Adds records through each section's own form while a search is active, and checks whether that
 * search survives. A name that matches the search leaves it alone; one that doesn't clears it and
 * outlines the new card. The subscription redraws the section after each change to the data, as
 * these steps rely on.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { press, texts } from '../../test/dom';
import { h } from '../core/base/element';
import { replace, subscribe } from '../core/store/database';
import { blank } from '../core/store/model';
import { crew } from './crew/section';
import { gear } from './gear/section';
import { venues } from './venues/section';

const SECTIONS = { gear, crew, venues };

test.each([
  ['gear', 'Item'],
  ['crew', 'Name'],
  ['venues', 'Venue name'],
] as const)('in %s, a search that hides a new record is cleared, and any other stays', async (id, label) => {
  // `showCards` looks for cards inside `#page`, so the holder needs this id.
  const holder = h('main', { id: 'page' });
  document.body.replaceChildren(holder);
  window.huvoGo = () => Promise.resolve();
  subscribe(() => {
    holder.replaceChildren();
    void SECTIONS[id].render(holder);
  });
  // Six records exceed the venue search's `above: 4`.
  replace({ ...blank(), [id]: [1, 2, 3, 4, 5, 6].map(at => ({ id: `${at}`, name: `Lens ${at}` })) });
  const add = async (name: string): Promise<void> => {
    await press('+ Add');
    await page.getByRole('textbox', { name: label, exact: true }).fill(name);
    await press('Save');
  };
  const search = page.getByRole('searchbox');
  await search.fill('lens');
  await add('Lens 7');
  await expect.element(search).toHaveValue('lens');
  await add('Sigma 35 mm');
  await expect.poll(() => texts('.just-added b')).toEqual(['Sigma 35 mm']);
  await expect.element(search).toHaveValue('');
});
