/*
 * Runs the search panel in a browser, mostly through window.huvoSearch and key presses, over a
 * small database that is replaced before each test. The page and the search are set up once for
 * all tests, so the panel's text, chosen page and remembered place would carry over if the forced
 * close after each test didn't clear them. Typing is searched only after a pause, so the tests
 * wait for its results, while a pressed chip or "Show more" redraws at once and can be checked
 * straight away.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { find as element, texts, toasts, until } from '../../../test/dom';
import { h } from '../../core/base/element';
import { remove } from '../../core/store/delete';
import { changeRecord, replace } from '../../core/store/database';
import { blank, type Database } from '../../core/store/model';
import { sheet } from '../../core/ui/sheet';
import '../../styles.css';
import { startSearch } from './ways-in';

/**
 * 'sam' finds the whole crew and the venue, 'samphire' only the venue, and 'gaffer' only the crew.
 * The tests rely on these overlaps.
 */
const people = (length: number): Database => ({
  ...blank(),
  crew: Array.from({ length }, (_, place) => ({ id: `p${place}`, name: `Sam ${place}`, role: 'Gaffer' })),
  venues: [{ id: 'v', name: 'Samphire Hall' }],
});

const app = h(
  'div',
  { id: 'app' },
  h('button', { id: 'searchBtn' }, 'Search'),
  h('nav', { id: 'rolodex' }, h('div', { class: 'binder' })),
  h('input', { id: 'own', 'aria-label': 'Own' }),
  h('input', { id: 'tick', type: 'checkbox', 'aria-label': 'Tick' }),
  h('main', { id: 'page', tabIndex: -1 }),
);
document.body.append(app);
let onScroll: IntersectionObserverCallback;
vi.stubGlobal(
  'IntersectionObserver',
  class {
    observe = (): void => undefined;
    constructor(listener: IntersectionObserverCallback) {
      onScroll = listener;
    }
  },
);
startSearch();
vi.unstubAllGlobals();

beforeEach(() => replace(people(12)));
// Closing with true also clears a panel that is already closed, so a test may close it itself.
afterEach(() => window.huvoSearch?.close(true));

const box = (): HTMLInputElement => element<HTMLInputElement>('#searchInput');
/**
 * The row that offers more results has no b element, so each row is listed once, by its title or
 * by its words.
 */
const rows = (): string[] => texts('.search-row > b, .search-more');
const marked = (): string | undefined =>
  document.querySelector('.search-row[aria-selected=true]')?.textContent;
const keys = (pressed: string): Promise<void> => userEvent.keyboard(pressed);
const press = (selector: string): void => element(selector).click();
const said = (): string | undefined => document.getElementById('sr-live')?.textContent;

async function search(text: string): Promise<void> {
  await window.huvoSearch?.open();
  box().value = text;
  box().dispatchEvent(new Event('input'));
  // Waits out the typing pause until the first row or the heading fits. Results that are already
  // there and contain 'Sam' would end the wait at once, so this suits the first search of a test.
  await until(() =>
    document.querySelector('.search-row, .search-blank h2:not(:empty)')?.textContent.match(/Sam|Nothing/),
  );
}

test('the keys open it, unless they are typed or the page is covered', async () => {
  const opens = async (pressed: string): Promise<boolean> => {
    await keys(pressed);
    const open = window.huvoSearch!.isOpen();
    window.huvoSearch!.close();
    return open;
  };
  // The panel may still have to load on the first opening. Waiting for that here lets the checks
  // below read isOpen right after a key.
  await window.huvoSearch!.open();
  window.huvoSearch!.close();
  document.getElementById('searchBtn')!.focus();
  expect(await opens('/')).toBe(true);
  element('#own').focus();
  expect(await opens('/')).toBe(false);
  expect(element<HTMLInputElement>('#own').value).toBe('/');
  expect(await opens('{Control>}k{/Control}')).toBe(true);
  expect(document.activeElement).toBe(element('#own'));
  // A checkbox is an input too, but takes no text, so the slash still works as a shortcut there.
  element('#tick').focus();
  expect(await opens('/')).toBe(true);
  // An open sheet makes the app inert, and the panel refuses to open over that unless it is for a
  // walkthrough.
  const { close } = sheet('Over it', '');
  expect(await opens('{Control>}k{/Control}')).toBe(false);
  close();
  expect(app.inert).toBe(false);
});

test('the section bar’s button follows the last of several changes that arrive together', () => {
  const changes = [false, true].map(isIntersecting => ({ isIntersecting }) as IntersectionObserverEntry);
  onScroll(changes, {} as IntersectionObserver);
  expect(element('#navSearch').hidden).toBe(true);
});

test('all pages show their best results, and a chosen page shows them all in steps', async () => {
  replace(people(130));
  await search('sam');
  expect(texts('.search-status')).toEqual(['131 results on 2 pages']);
  expect(rows().slice(0, 2)).toEqual(['Sam 0', 'Sam 1']);
  expect(rows()).toContain('Show all 130 in Crew');
  // Five of the crew, the row that offers the rest, and the one venue.
  expect(rows()).toHaveLength(5 + 1 + 1);
  await until(() => said() === '131 results: Crew 130, Venues 1');

  press('.search-more');
  // Sixty results and the row for the 70 that are left.
  expect(rows()).toHaveLength(61);
  expect(rows().at(-1)).toBe('Show more (70 more)');
  expect(texts('.search-chips [aria-pressed=true]')).toEqual(['Crew 130']);
  // Up does nothing while no row is marked. From -1, 61 presses of Down reach index 60, which is
  // "Show more". Enter raises the limit from 60 to 120, and the mark stays at 60, now on the first
  // new result.
  await keys('{ArrowUp}'.repeat(2) + '{ArrowDown}'.repeat(61) + '{Enter}');
  expect(rows()).toHaveLength(121);
  expect(marked()).toContain(rows()[60]);

  const top = element('#searchList').scrollTop;
  expect(top).toBeGreaterThan(0);
  window.huvoSearch?.close();
  await window.huvoSearch?.open();
  // The text and the chosen page are unchanged, so the remembered limit and scroll position are
  // used again.
  expect([rows().length, element('#searchList').scrollTop]).toEqual([121, top]);
  expect(getSelection()?.toString()).toBe('sam');
});

test('a page without results offers those of the others', async () => {
  await search('samphire');
  press('.search-chips :nth-child(2)');
  expect(texts('.search-blank *')).toEqual([
    'Nothing in Crew for “samphire”',
    '1 result on other pages.',
    'Show all 1 result',
  ]);
  element('.search-blank .btn').focus();
  // The focus is on the button, so the panel leaves Enter to the browser, which clicks it. The
  // redraw removes the button, and the focus moves to the "All" chip instead of being lost.
  await keys('{Enter}');
  expect(rows()).toEqual(['Samphire Hall']);
  expect(document.activeElement?.textContent).toBe('All 1');
});

test('Enter right after typing is for the new text, not for the results of the old one', async () => {
  await search('samphire');
  box().value = 'gaffer';
  box().dispatchEvent(new Event('input'));
  // This comes before the typing pause ends. The key handler sees that the box differs from the
  // searched text and searches first; otherwise 'Samphire Hall' would be marked.
  box().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  expect(marked()).toContain('Sam 0');
});

test('the second click of a double click on a result does nothing to the page behind', async () => {
  const behind = vi.fn();
  await search('samphire');
  element('.search-row').click();
  app.addEventListener('click', behind);
  // A click's detail is its count, so 2 stands for the second click of a double click.
  element('#tick').dispatchEvent(new MouseEvent('click', { detail: 2, bubbles: true }));
  expect(behind).not.toHaveBeenCalled();
  app.removeEventListener('click', behind);
});

test('Tab stays inside, and Escape returns the focus', async () => {
  element('#own').focus();
  await search('samphire');
  await keys('{Shift>}{Tab}{/Shift}');
  // Result rows take no focus, so the last chip is the last stop.
  expect(document.activeElement?.matches('.search-chips > :last-child')).toBe(true);
  await keys('{Tab}');
  expect(document.activeElement).toBe(box());
  await keys('{Escape}');
  expect(document.activeElement).toBe(element('#own'));
});

test('results follow changes, and what is gone says so', async () => {
  await search('samphire');
  changeRecord('venues', 'v', venue => void (venue.name = 'Samphire Barn'));
  await until(() => rows()[0] === 'Samphire Barn');
  const row = element('.search-row');
  remove('venues', 'v');
  // The row was kept from before the removal and is clicked before the delayed redraw, so it still
  // leads to the deleted venue.
  row.click();
  await until(() => toasts().includes('That could not be opened. It may have been removed.'));
});

test('the lock leaves nothing of a search behind', async () => {
  await search('samphire');
  window.huvoSearch?.close(true);
  expect([box().value, element('#search').textContent.includes('Samphire')]).toEqual(['', false]);
  await window.huvoSearch?.open();
  expect(texts('.search-chips [aria-pressed=true]')).toEqual(['All']);
});

test('a walkthrough shows it without the focus, and leaves nothing behind', async () => {
  await search('samphire');
  window.huvoSearch?.close();
  element('#own').focus();
  const { close } = sheet('Under it', '');
  await window.huvoSearch?.open({ show: true, query: '' });
  // The panel is already open, so this takes the path that only searches for the new text.
  await window.huvoSearch?.open({ show: true, query: 'sam' });
  expect(rows()).toHaveLength(7);
  expect(element('#searchBack.shown').inert).toBe(true);
  expect(document.activeElement?.matches('.sheet')).toBe(true);
  window.huvoSearch?.close();
  // The sheet is still open, so closing the search must not free the page beneath it.
  expect(app.inert).toBe(true);
  close();
  await window.huvoSearch?.open();
  expect([box().value, rows()]).toEqual(['', []]);
});
