import { beforeEach, expect, test } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { h, nodes } from '../base/element';
import { redrawKeeping } from './redraw';
import { searchList } from './search-list';

const page = h('div');
let names: string[];
let search: ReturnType<typeof searchList>;

const render = (): void =>
  page.replaceChildren(
    ...nodes(
      search.draw(names.length, () =>
        names.filter(name => search.matches(name, undefined)).map(name => h('p', null, name)),
      ),
    ),
  );
const box = (): HTMLInputElement | null => page.querySelector('input');
const shown = (): string[] => [...page.querySelectorAll('p')].map(line => line.textContent);

beforeEach(() => {
  names = ['Sony FX6', 'Rode NTG5', '三脚'];
  search = searchList({ label: 'Search kit', above: 2 });
  document.body.replaceChildren(page);
  render();
});

test('the search input keeps its caret while the list re-renders', async () => {
  const typedIn = box();
  typedIn?.focus();
  await userEvent.keyboard('sy');
  expect(shown()).toEqual([]);
  await userEvent.keyboard('{ArrowLeft}on');
  expect(box()).toBe(typedIn);
  expect(typedIn?.value).toBe('sony');
  expect(shown()).toEqual(['Sony FX6']);
});

test('a word put together by an input method stays whole', async () => {
  box()?.focus();
  await cdp().send('Input.imeSetComposition', { text: 'さ', selectionStart: 1, selectionEnd: 1 });
  await cdp().send('Input.imeSetComposition', { text: 'さん', selectionStart: 2, selectionEnd: 2 });
  await cdp().send('Input.insertText', { text: '三' });
  expect(box()?.value).toBe('三');
  expect(shown()).toEqual(['三脚']);
});

test('the query lasts until it is cleared, or the list gets too short to search', async () => {
  box()?.focus();
  await userEvent.keyboard('rode ');
  redrawKeeping(page, render);
  expect([box()?.value, shown()]).toEqual(['rode ', ['Rode NTG5']]);

  search.clear();
  redrawKeeping(page, render);
  expect([box()?.value, shown()]).toEqual(['', names]);

  box()?.focus();
  await userEvent.keyboard('rode');
  names.pop();
  redrawKeeping(page, render);
  expect([box(), shown()]).toEqual([null, names]);
});
