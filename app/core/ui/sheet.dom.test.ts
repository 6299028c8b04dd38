import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { h } from '../base/element';
import { settleApp } from './cover';
import { guardKeys } from './key-guard';
import { leaveSheet, sheet, type SheetOptions } from './sheet';

const makeButton = (words: string, attributes = {}): HTMLButtonElement =>
  h('button', { type: 'button', ...attributes }, words);
guardKeys();
const app = h('div', { id: 'app' });
const skip = h('a', { class: 'skip', href: '#app' }, 'Skip to content');
const focused = (): string => document.activeElement?.textContent ?? '';
const open = (title: string, body: Parameters<typeof sheet>[1] = [], options?: SheetOptions) => {
  const onClose = vi.fn();
  return { ...sheet(title, body, { onClose, ...options }), onClose };
};

beforeEach(() => {
  app.replaceChildren(makeButton('Open', { 'data-fk': 'open' }));
  document.body.append(skip, app);
  app.querySelector('button')?.focus();
});
afterEach(() => {
  vi.restoreAllMocks();
  for (const close of document.querySelectorAll<HTMLElement>('.sheet [aria-label=Close]')) close.click();
  document.body.replaceChildren();
});

test('sheets stack: Escape closes the newest, and the page comes back with the last', async () => {
  const older = open('Older', makeButton('More'));
  await userEvent.tab();
  const newer = open('Newer');
  expect(document.activeElement).toBe(newer.el);

  await userEvent.keyboard('{Escape}');
  expect([older.onClose.mock.calls.length, newer.onClose.mock.calls.length]).toEqual([0, 1]);
  expect([app.inert, skip.inert]).toEqual([true, true]);

  await userEvent.keyboard('{Escape}');
  older.close();
  expect(older.onClose).toHaveBeenCalledOnce();
  expect([app.inert, skip.inert]).toEqual([false, false]);
  expect(focused()).toBe('Open');
});

test('what another handler took does not close a sheet, nor does a word being composed', () => {
  const { onClose } = open('Form');
  const press = (options: KeyboardEventInit): void =>
    void document.body.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true, ...options }),
    );
  const take = (event: Event): void => event.preventDefault();
  addEventListener('keydown', take, true);
  press({});
  removeEventListener('keydown', take, true);
  press({ isComposing: true });
  expect(onClose).not.toHaveBeenCalled();
  press({});
  expect(onClose).toHaveBeenCalledOnce();
});

test('Tab goes round inside the newest sheet, past what can’t be reached', async () => {
  open('Under', makeButton('Under'));
  open('Over', [
    makeButton('First'),
    makeButton('Last'),
    makeButton('Off', { disabled: true }),
    makeButton('Roving', { tabIndex: -1 }),
    h('details', null, h('summary', null, 'Fold'), makeButton('Folded')),
  ]);
  const round: string[] = [];
  for (const keys of ['{Tab}', '{Tab}', '{Tab}', '{Tab}', '{Tab}', '{Shift>}{Tab}{/Shift}']) {
    await userEvent.keyboard(keys);
    round.push(focused());
  }
  expect(round).toEqual(['✕', 'First', 'Last', 'Fold', '✕', 'Fold']);
});

test('the second click of a double click presses nothing under the sheet that the first one closed', () => {
  const under = vi.fn();
  const below = makeButton('Under', { onclick: under });
  app.append(below);
  const click = (detail: number): boolean =>
    below.dispatchEvent(new MouseEvent('click', { detail, bubbles: true }));
  open('Form').close();
  click(2);
  expect(under).not.toHaveBeenCalled();
  open('Form').close();
  click(1);
  click(2);
  expect(under).toHaveBeenCalledTimes(2);
});

test('the second click of a double click presses nothing in the sheet that the first one opened', () => {
  const onclick = vi.fn();
  const inside = makeButton('Inside', { onclick });
  open('Form', inside);
  inside.dispatchEvent(new MouseEvent('click', { detail: 2, bubbles: true }));
  expect(onclick).not.toHaveBeenCalled();
});

test('a redrawn opener gets the focus by its key', () => {
  const { close } = open('Form');
  app.replaceChildren(makeButton('Open it', { 'data-fk': 'open' }));
  close();
  expect(focused()).toBe('Open it');
});

test('a sheet that goes from under another leaves the focus there', () => {
  open('Lowest', makeButton('Below')).el.querySelector<HTMLElement>('.sheet-body button')?.focus();
  const middle = open('Middle');
  const top = open('Top', makeButton('On top'));
  top.el.querySelector<HTMLElement>('.sheet-body button')?.focus();
  middle.close();
  expect(focused()).toBe('On top');
});

/** Presses the mouse on one element and releases it on another. */
async function drag(from: Element, to: Element): Promise<void> {
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect();
  const at = (target: Element): { x: number; y: number } => {
    const { left, top } = target.getBoundingClientRect();
    return { x: frame.left + left + 4, y: frame.top + top + 4 };
  };
  const mouse = { button: 'left', clickCount: 1 } as const;
  await cdp().send('Input.dispatchMouseEvent', { type: 'mousePressed', ...at(from), ...mouse });
  await cdp().send('Input.dispatchMouseEvent', { type: 'mouseMoved', ...at(to), ...mouse });
  await cdp().send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...at(to), ...mouse });
}

test.each([
  ['a tap beside it closes it', 'beside', 'beside', true, 1],
  ['a press that began on it does not', 'on', 'beside', true, 0],
  ['a press that ended on it does not', 'beside', 'on', true, 0],
  ['nor any tap, where work would be lost', 'beside', 'beside', false, 0],
])('%s', async (_, from, to, dismissOnBackdrop, closed) => {
  const { el, onClose } = open('Form', 'Words', { dismissOnBackdrop });
  const back = el.closest<HTMLElement>('.sheet-back');
  if (!back) throw new Error('No backdrop');
  back.style.cssText = 'position: fixed; inset: 0; padding: 50px';
  const place = { beside: back, on: el };
  await drag(place[from as keyof typeof place], place[to as keyof typeof place]);
  expect(onClose).toHaveBeenCalledTimes(closed);
  expect('keeps' in back.dataset).toBe(!dismissOnBackdrop);
});

test.each([
  ['asks first if typed text would be lost', false, 1],
  ['does not ask where each change is stored at once', true, 0],
])('going back or leaving the page %s', async (_, dismissOnBackdrop, questions) => {
  const browserAsks = (): boolean => !dispatchEvent(new Event('beforeunload', { cancelable: true }));
  const confirmed = vi.spyOn(window, 'confirm').mockReturnValue(true);
  const { onClose } = open('Sheet', h('input', { type: 'text' }), { dismissOnBackdrop });
  expect(browserAsks()).toBe(false);
  await userEvent.type(document.querySelector('.sheet input') as Element, 'words');
  expect(browserAsks()).toBe(questions > 0);
  expect(await leaveSheet()).toBe(true);
  expect(browserAsks()).toBe(false);
  expect([confirmed.mock.calls.length, onClose.mock.calls.length]).toEqual([questions, 1]);
  confirmed.mockRestore();
});

test('Escape and ✕ ask once before they drop what was typed, and the text keeps the focus', async () => {
  const question = vi.spyOn(window, 'confirm').mockReturnValue(false);
  const box = h('input', { type: 'text' });
  const { el, onClose } = open('Form', box, { dismissOnBackdrop: false });
  const close = page.getByRole('button', { name: 'Close' });
  await userEvent.type(box, 'words');

  await userEvent.keyboard('{Escape>3/}');
  expect(question).toHaveBeenCalledTimes(1);
  // The answer takes a moment to arrive, and until then a press is part of the same double click.
  await close.dblClick();
  expect(question).toHaveBeenCalledTimes(2);
  await expect.poll(() => document.activeElement).toBe(box);
  expect([el.isConnected, box.value]).toEqual([true, 'words']);

  question.mockImplementation(() => {
    // As after a real dialog, when the window has the focus again.
    box.blur();
    box.focus();
    return true;
  });
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => onClose.mock.calls.length).toBe(1);
  expect(focused()).toBe('Open');
});

test.each([
  ['a search', { type: 'search' }, {}],
  ['a sheet that has nothing to lose', { type: 'text' }, { asksIfTyped: false }],
  ['a sheet that stores each change', { type: 'text' }, { dismissOnBackdrop: true }],
] as const)('Escape closes %s without a question', async (_, attributes, options) => {
  const question = vi.spyOn(window, 'confirm');
  const box = h('input', attributes);
  const { onClose } = open('Sheet', box, { dismissOnBackdrop: false, ...options });
  await userEvent.type(box, 'words');
  await userEvent.keyboard('{Escape}');
  expect([question.mock.calls.length, onClose.mock.calls.length]).toEqual([0, 1]);
});

test('under the lock it waits out of reach, and answers no key', async () => {
  const lock = h('div', { class: 'lock' });
  document.body.append(lock);
  const { el, onClose } = open('Arrived');
  const back = el.closest<HTMLElement>('.sheet-back');
  expect([back?.inert, back?.className, back?.dataset.covered]).toEqual([true, 'sheet-back behind-lock', '']);
  expect(focused()).toBe('Open');
  await userEvent.keyboard('{Escape}');
  expect(onClose).not.toHaveBeenCalled();
});

test.each(['sheet-back', 'tour', 'prompter', 'lock', 'terms-gate'])(
  'the page is out of reach under %s',
  name => {
    const cover = h('div', { class: name });
    document.body.append(cover);
    settleApp();
    expect(app.inert).toBe(true);
    cover.remove();
    settleApp();
    expect(app.inert).toBe(false);
  },
);

test('it closes the menu and the search first, and offers help where there is some', async () => {
  const [menu, search, help] = [vi.fn(), vi.fn(), vi.fn()];
  Object.assign(window, { huvoMenu: { close: menu }, huvoSearch: { close: search }, huvoHelp: help });
  const { el } = open('Form');
  for (const hook of ['huvoMenu', 'huvoSearch', 'huvoHelp'] as const) delete window[hook];
  expect([menu, search].map(close => close.mock.calls.length)).toEqual([1, 1]);
  el.querySelector<HTMLElement>('[aria-label="Tutorial for this"]')?.click();
  expect(help).toHaveBeenCalledOnce();
  expect(open('Plain').el.querySelector('[aria-label="Tutorial for this"]')).toBeNull();
});
