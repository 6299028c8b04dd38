import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { h } from '../base/element';
import { guardKeys } from './key-guard';
import { redrawKeeping } from './redraw';
import { sheet } from './sheet';

const pressed = vi.fn();
const pageKeys = vi.fn();

beforeAll(() => {
  // Safari before 17.4 lacks it.
  Reflect.deleteProperty(Element.prototype, 'checkVisibility');
  guardKeys();
  document.addEventListener('keydown', ({ key }) => pageKeys(key));
});
beforeEach(() => {
  pressed.mockClear();
  pageKeys.mockClear();
});
afterEach(() => document.body.replaceChildren());

/** Holds a key until it has repeated three times. */
async function holdKey(key: 'Enter' | ' '): Promise<void> {
  const code = key === ' ' ? 'Space' : key;
  const event = { key, code, windowsVirtualKeyCode: key === ' ' ? 32 : 13, text: key === ' ' ? ' ' : '\r' };
  for (const autoRepeat of [false, true, true, true])
    await cdp().send('Input.dispatchKeyEvent', { type: 'keyDown', autoRepeat, ...event });
  await cdp().send('Input.dispatchKeyEvent', { type: 'keyUp', ...event });
}

const act = (): void => pressed();

test.each<[string, 'Enter' | ' ', () => HTMLElement, number]>([
  ['a button', 'Enter', () => h('button', { type: 'button', onclick: act }, 'Add'), 1],
  ['a button', ' ', () => h('button', { type: 'button', onclick: act }, 'Add'), 1],
  ['a link', 'Enter', () => h('a', { href: '#', onclick: act }, 'Open'), 1],
  ['a fold', 'Enter', () => h('details', { ontoggle: act }, h('summary', null, 'More')), 1],
  ['a check box', ' ', () => h('input', { type: 'checkbox', onchange: act }), 1],
  [
    'a form',
    'Enter',
    () => h('form', { onsubmit: event => (event.preventDefault(), act()) }, h('input', { type: 'text' })),
    1,
  ],
  ['a stepper', 'Enter', () => h('span', { 'data-repeats': true }, h('button', { onclick: act }, '+')), 4],
  ['a text', 'Enter', () => h('textarea', { oninput: act }), 4],
  ['a text', ' ', () => h('input', { type: 'text', oninput: act }), 4],
])('on %s, a held %j counts as it should', async (_, key, make, times) => {
  const control = make();
  document.body.append(control);
  const inner = control.matches('button, a, input, textarea') ? control : control.firstElementChild;
  (inner as HTMLElement).focus();
  await holdKey(key);
  await new Promise(resolve => setTimeout(resolve, 50));
  expect(pressed).toHaveBeenCalledTimes(times);
});

const remove = h('button', { type: 'button', 'data-removes': true, onclick: act }, 'Remove');

test.each<[string, () => void]>([
  ['is removed', () => redrawKeeping(document.body, () => document.querySelector('label')?.remove())],
  [
    'is covered by something with a focused button',
    () => {
      document.querySelector('label')!.inert = true;
      remove.focus();
    },
  ],
])('if the input %s, the rest of the sentence presses nothing', async (_, take) => {
  document.body.append(h('h1', null, 'Notes'), h('label', null, 'Note', h('input')), remove);
  document.querySelector('input')?.focus();
  await userEvent.keyboard('one');
  pageKeys.mockClear();
  take();
  await userEvent.keyboard(' two/three{Enter}{ArrowDown} ');
  expect([pressed.mock.calls, pageKeys.mock.calls]).toEqual([[], []]);
  // A press on purpose counts at once.
  await userEvent.keyboard('{Tab}');
  remove.focus();
  await userEvent.keyboard('{Enter}');
  expect(pressed).toHaveBeenCalledOnce();
});

test.each([
  ['by another window, the focus goes to a heading', '', 'Page'],
  ['by the user, it goes back to the button that opened it', '{Enter}', 'Open'],
])('when a sheet is closed %s', async (_, keys, expected) => {
  const opener = h('button', { type: 'button', onclick: act }, 'Open');
  document.body.append(h('main', { id: 'page' }, h('h1', null, 'Page'), opener));
  opener.focus();
  const box = h('input');
  const { close } = sheet('Edit', box);
  box.focus();
  await userEvent.keyboard(`typed${keys}`);
  close();
  expect(document.activeElement?.textContent).toBe(expected);
  await userEvent.keyboard(' ');
  expect(pressed).toHaveBeenCalledTimes(keys ? 1 : 0);
});

test.each<[string, string, number]>([
  ['Space', ' ', 1],
  ['a sentence', 'boom in the shot', 1],
  ['Enter', '{Enter}', 2],
  ['Space, once the user has come back by keyboard,', '{Tab}{Shift>}{Tab}{/Shift} ', 2],
])('after a click on a button, %s presses as it should', async (_, keys, times) => {
  // The press re-renders the button, which gets the focus back from a script.
  const draw = (): void =>
    redrawKeeping(document.body, () =>
      document.body.replaceChildren(
        h('button', { type: 'button', onclick: () => (act(), draw()) }, 'Mark'),
        h('button', { type: 'button' }, 'Next'),
        h('p', { style: 'height: 300vh' }),
      ),
    );
  draw();
  await userEvent.click(document.querySelector('button')!);
  await userEvent.keyboard(keys);
  expect(pressed).toHaveBeenCalledTimes(times);
  if (keys === ' ') await expect.poll(() => scrollY).toBeGreaterThan(0);
});
