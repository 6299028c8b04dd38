import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { h } from '../base/element';
import { hold, wasHeld } from './hold';

const inner = h('button', { type: 'button' }, 'Edit');
let card: HTMLElement;
const held = vi.fn();

const fire = (type: string, at = 0, { on = card, button = 0 } = {}): boolean =>
  on.dispatchEvent(
    new PointerEvent(type, { clientX: at, clientY: 0, button, bubbles: true, cancelable: true }),
  );

beforeEach(() => {
  vi.useFakeTimers();
  held.mockClear();
  card = h('div', null, inner);
  document.body.append(card);
  hold(card, 500, held);
});
afterEach(() => {
  vi.useRealTimers();
  card.remove();
});

test.each<[string, () => unknown, number]>([
  ['held still, it fires', () => {}, 1],
  ['moved by 10 pixels, it still does', () => fire('pointermove', 10), 1],
  ['moved by 11, it does not', () => fire('pointermove', 11), 0],
  ['let go early, it does not', () => fire('pointerup'), 0],
  ['left, it does not', () => fire('pointerleave'), 0],
  ['drawn away, it does not', () => card.remove(), 0],
])('%s', (_, during, times) => {
  fire('pointerdown');
  expect(card.className).toBe('holding');
  vi.advanceTimersByTime(300);
  during();
  vi.advanceTimersByTime(200);
  expect(held).toHaveBeenCalledTimes(times);
  expect(card.className).toBe('');
});

test('a press on a button inside, or with another mouse button, is none', () => {
  fire('pointerdown', 0, { on: inner });
  fire('pointerdown', 0, { button: 2 });
  vi.advanceTimersByTime(1000);
  expect(held).not.toHaveBeenCalled();
});

test('the tap that ends a hold is no tap, and the next one is', () => {
  fire('pointerdown');
  // The system's long-press menu would cancel the hold, so it is prevented.
  expect(fire('contextmenu')).toBe(false);
  vi.advanceTimersByTime(500);
  expect(fire('contextmenu')).toBe(false);
  expect([wasHeld(card), wasHeld(card)]).toEqual([true, false]);
  expect(fire('contextmenu')).toBe(true);

  // A touch hold fires no click.
  fire('pointerdown');
  vi.advanceTimersByTime(500);
  fire('pointerup');
  fire('pointerdown');
  fire('pointerup');
  expect(wasHeld(card)).toBe(false);
});

test('the click that ends a hold presses nothing that came under the finger, and the next one does', () => {
  const erase = vi.fn();
  const opened = h('button', { type: 'button', onclick: erase }, 'Delete');
  held.mockImplementationOnce(() => card.append(opened));
  const click = (): boolean => opened.dispatchEvent(new MouseEvent('click', { detail: 1, bubbles: true }));
  fire('pointerdown');
  vi.advanceTimersByTime(500);
  fire('pointerup');
  click();
  expect(erase).not.toHaveBeenCalled();
  click();
  expect(erase).toHaveBeenCalledOnce();

  // Most browsers fire no click after a hold.
  fire('pointerdown');
  vi.advanceTimersByTime(500);
  fire('pointerup');
  fire('pointerdown', 0, { on: opened });
  click();
  expect(erase).toHaveBeenCalledTimes(2);
});
