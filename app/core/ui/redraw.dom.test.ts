/*
 * Checks that redrawing a part of the page doesn't disturb someone who is using it.
 * `redrawKeeping` wraps a redraw that replaces elements and brings back focus, typed text and
 * cursor, while `updateChildren` reorders a list and moves as few of its items as it can. Each
 * test starts with three inputs drawn from `lines`, the second one focused and holding unsaved
 * typing. The tests share `root`, `lines` and the `onchange` mock, so the setup resets or redraws
 * these.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { h } from '../base/element';
import { updateChildren, redrawKeeping } from './redraw';

const root = h('div');
/**
 * Lies outside `root`, so a redraw never replaces it, and clicking it takes the focus from an
 * input.
 */
const elsewhere = h('button', { type: 'button' }, 'Elsewhere');
const onchange = vi.fn();
/** The stored text, rendered as one input per line. */
let lines: string[];

const box = (value: string): HTMLElement =>
  h(
    'label',
    null,
    'Line',
    h('input', { value, onchange: event => onchange((event.target as HTMLInputElement).value) }),
  );
/**
 * Creates new elements from the stored lines each time. Without `redrawKeeping`, text that is
 * typed but not yet stored would be lost.
 */
const draw = (): void => root.replaceChildren(...lines.map(box), h('button', { type: 'button' }, 'Add'));
const boxes = (): HTMLInputElement[] => [...root.querySelectorAll('input')];
/**
 * Gives the index of the focused input, its text and its cursor. The index is -1 if no input has
 * the focus.
 */
const typing = (): [place: number, text?: string, cursor?: number | null] => {
  const place = boxes().findIndex(its => its === document.activeElement);
  return [place, boxes()[place]?.value, boxes()[place]?.selectionStart];
};

beforeEach(async () => {
  lines = ['one', 'two', 'three'];
  document.body.append(root, elsewhere);
  draw();
  boxes()[1]?.focus();
  // The cursor goes after the "t", so typing two dashes gives "t--wo" with the cursor at 3, while
  // `lines` still says "two".
  boxes()[1]?.setSelectionRange(1, 1);
  await userEvent.keyboard('--');
  onchange.mockClear();
});
afterEach(() => document.body.replaceChildren());

// Text and cursor return only if the number of inputs is unchanged. With a fourth input the old
// place is ambiguous, so the first one gets the focus with its stored text and the cursor at its
// end, 4 for "zero".
test.each<[string, string[], object, ReturnType<typeof typing>]>([
  ['the text and the cursor come back', ['one', 'two, by others', 'three'], {}, [1, 't--wo', 3]],
  ['the cursor too where the text was stored meanwhile', ['one', 't--wo', 'three'], {}, [1, 't--wo', 3]],
  ['with one box more, only the focus does', ['zero', 'one', 'two', 'three'], {}, [0, 'zero', 4]],
  ['drawn as stored, only the focus does', ['one', 'two', 'three'], { typed: false }, [1, 'two', 3]],
])('%s', (_, now, options, expected) => {
  redrawKeeping(root, () => ((lines = now), draw()), options);
  expect(typing()).toEqual(expected);
});

test('restored text fires a change event on blur', async () => {
  // Two redraws in a row must still lead to one change event. Browsers fire none for a value set
  // by a script, so the restored text would otherwise never be saved.
  redrawKeeping(root, draw);
  redrawKeeping(root, draw);
  onchange.mockClear();
  await userEvent.click(elsewhere);
  expect(onchange.mock.calls).toEqual([['t--wo']]);

  onchange.mockClear();
  boxes()[0]?.focus();
  await userEvent.keyboard('a');
  redrawKeeping(root, draw);
  // Typing after a restore makes the browser fire its own change event as well, and the two must
  // not add up.
  await userEvent.keyboard('b');
  onchange.mockClear();
  await userEvent.click(elsewhere);
  expect(onchange.mock.calls).toEqual([['oneab']]);
});

test('an input whose save re-renders the page does not loop', async () => {
  let draws = 0;
  // Counts the redraws, to show whether a save and a redraw keep triggering each other.
  const redraw = (): void => redrawKeeping(root, () => (draws++, draw()));
  // The stored text differs from the typed text, as it does when a save trims it.
  onchange.mockImplementation(() => draws < 20 && queueMicrotask(redraw));
  redraw();
  // Microtasks run before this timer, so any chain of queued redraws has ended by then. The limit
  // of 20 stops an endless one.
  await new Promise(resolve => setTimeout(resolve));
  // Removes the mock's implementation too, so that later tests don't redraw on a change.
  onchange.mockReset();
  // One is the redraw itself and the other comes from the save that it set off.
  expect(draws).toBe(2);
});

test('an input that is taken away leaves the focus on the heading above it', () => {
  // The heading contains the number of people, so its text changes with the list and can't be used
  // to recognise it.
  const drawBlocks = (...names: string[]): void =>
    root.replaceChildren(
      h('h2', null, 'Job'),
      ...names.flatMap(name => [
        h('h3', null, `People (${names.length})`),
        h('input', { 'aria-label': name }),
        h('select', { 'aria-label': `${name} status` }),
        h('button', { type: 'button' }, `Remove ${name}`),
      ]),
    );
  drawBlocks('Ana', 'Bo');
  boxes()[1]?.focus();
  // Bo's input is gone. The heading above it takes the focus, although it now reads "People (1)"
  // instead of "People (2)".
  redrawKeeping(root, () => drawBlocks('Ana'));
  expect(document.activeElement?.textContent).toBe('People (1)');
  redrawKeeping(root, () => drawBlocks('Ana', 'Cy'));
  expect(document.activeElement?.textContent).toBe('People (2)');
  boxes()[0]?.focus();
  // No "People" heading is left, so the focus goes further up to "Job".
  redrawKeeping(root, () => drawBlocks());
  expect(document.activeElement?.textContent).toBe('Job');
});

// With equal names, the remaining button looks just like the removed one. If it got the focus, the
// next key press could pay the wrong person.
test.each([
  ['with names of their own', ['Pay Ana', 'Pay Bo']],
  ['with the same name', ['Pay', 'Pay']],
])('of two buttons %s, one that is gone leaves the focus on the heading and not on the other', (_, names) => {
  const drawButtons = (...words: string[]): void =>
    root.replaceChildren(h('h2', null, 'Crew'), ...words.map(its => h('button', { type: 'button' }, its)));
  drawButtons(...names);
  root.querySelector('button')?.focus();
  // Leaves out the first button, which has the focus.
  redrawKeeping(root, () => drawButtons(...names.slice(1)));
  expect(document.activeElement?.textContent).toBe('Crew');
});

test('a focus elsewhere stays there', () => {
  elsewhere.focus();
  redrawKeeping(root, draw);
  expect(document.activeElement).toBe(elsewhere);
});

// The last column counts the items that were added, removed or moved. From "abcd" to "bcda" only
// "a" has to move, and a full reversal can leave one item in place.
test.each([
  ['down', 'bcda', 1],
  ['up', 'dabc', 1],
  ['out', 'abd', 1],
  ['out, and another in', 'abde', 2],
  ['all', 'dcba', 3],
])('an item of a list that moves %s leaves the others where they are', (_, wanted, touched) => {
  const items = new Map('abcde'.split('').map(name => [name, h('li', null, name)]));
  const named = (names: string): HTMLElement[] => names.split('').flatMap(name => items.get(name) ?? []);
  const list = h('ul', null, named('abcd'));
  // The callback does nothing, because the records are taken directly after the update.
  const watch = new MutationObserver(() => undefined);
  watch.observe(list, { childList: true });
  updateChildren(list, named(wanted));
  const changed = watch
    .takeRecords()
    .flatMap(({ addedNodes, removedNodes }) => [...addedNodes, ...removedNodes]);
  // A moved item is recorded as both removed and added, so the set counts it once.
  expect([list.textContent, new Set(changed).size]).toEqual([wanted, touched]);
});

test('a row that moves keeps its focus, whatever the new order', async () => {
  const rows = new Map('abcde'.split('').map(name => [name, h('li', null, h('input', { value: name }))]));
  const named = (names: string): HTMLElement[] => names.split('').flatMap(name => rows.get(name) ?? []);
  const list = h('ul', null, named('abcd'));
  document.body.append(list);
  const box = rows.get('b')?.querySelector('input');
  const left = vi.fn();
  box?.addEventListener('blur', left);
  box?.focus();
  // Moving an element in the document can blur it, so the other rows must move around "b". The
  // order "eb" also drops three rows and adds one.
  for (const order of ['bacd', 'acdb', 'dcba', 'eb', 'cbade']) {
    updateChildren(list, named(order));
    // Compares first letters, because the input of "b" gains a dash in each round.
    expect([...list.querySelectorAll('input')].map(({ value }) => value[0]).join('')).toBe(order);
    await userEvent.keyboard('-');
  }
  // Five orders give five dashes, so no key press was lost, and the input never fired a blur
  // event.
  expect([box?.value, left.mock.calls]).toEqual(['b-----', []]);
});

test('the page stays where it was scrolled when the end of a long list is pressed', () => {
  const rows = (): HTMLElement[] =>
    Array.from({ length: 40 }, (_, at) => h('p', null, h('button', { type: 'button' }, `Row ${at}`)));
  // With a container query, browsers lay out the page while its rows are being replaced.
  const query = h('style', null, '@container (width > 1px) { p { height: 100px } }');
  const list = h('div', null, rows());
  root.replaceChildren(query, h('div', { style: 'container-type: inline-size' }, list));
  list.querySelector<HTMLElement>('p:last-child button')?.focus();
  const before = scrollY;
  // The rows are all new elements. While they are replaced the page can become shorter, which
  // would make the browser scroll up.
  redrawKeeping(list, () => updateChildren(list, rows()));
  expect([scrollY, document.activeElement?.textContent]).toEqual([before, 'Row 39']);
  // Shows that the page had been scrolled at all. Otherwise the comparison above would prove
  // nothing.
  expect(before).toBeGreaterThan(0);
});
