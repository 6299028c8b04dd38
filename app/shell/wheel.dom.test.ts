import { expect, test } from 'vitest';
import { cdp } from 'vitest/browser';
import { h } from '../core/base/element';
import { ignoreWheelOnNumberInputs } from './wheel';

test('a wheel turned over an amount scrolls the page and leaves the amount', async () => {
  ignoreWheelOnNumberInputs();
  const box = h('input', { type: 'number', value: 350, style: 'display: block; height: 200px' });
  document.body.replaceChildren(box, h('div', { style: 'height: 3000px' }));
  box.focus();
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect();
  const turn = { type: 'mouseWheel', x: frame.left + 50, y: frame.top + 50, deltaX: 0, deltaY: 60 } as const;
  const scrolled = new Promise(resolve => document.addEventListener('scroll', resolve, { once: true }));
  await cdp().send('Input.dispatchMouseEvent', turn);
  await scrolled;
  expect(box.value).toBe('350');
});
