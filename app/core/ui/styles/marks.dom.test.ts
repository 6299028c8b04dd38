import { afterEach, beforeAll, expect, test } from 'vitest';
import { cdp } from 'vitest/browser';
import '../../../styles.css';
import { h } from '../../base/element';

const root = document.documentElement;
const style = (element: HTMLElement): CSSStyleDeclaration => getComputedStyle(element);

const button = h('button', { class: 'btn' }, 'Save');
const back = h('button', { class: 'btn back-btn shine' }, h('span', { class: 'back-arrow' }, '‹'));
const box = h('input');
const ring = h('div', { class: 'ring', style: 'transition: transform 1s' });
const bar = h('nav', { id: 'rolodex' }, ring, h('button', { class: 'btn' }, '▲'));
document.body.append(button, back, box, bar);

// The test browser prefers reduced motion by default.
beforeAll(() =>
  cdp().send('Emulation.setEmulatedMedia', {
    features: [{ name: 'prefers-reduced-motion', value: 'no-preference' }],
  }),
);
afterEach(() => {
  for (const mark of Object.keys(root.dataset)) delete root.dataset[mark];
});

test('text size carries every size, and the button size is its own', () => {
  const sizes = (): string[] => [style(root).fontSize, style(button).fontSize, style(button).minHeight];
  expect(sizes()).toEqual(['16px', '15px', '44px']);
  root.dataset.text = 'large';
  root.dataset.targets = 'large';
  expect(sizes()).toEqual(['18.88px', '17.7px', '54px']);
  root.dataset.text = 'xlarge';
  expect(style(root).fontSize).toBe('22.08px');
});

test('high contrast holds over every palette', () => {
  root.dataset.palette = 'ocean';
  root.dataset.scheme = 'light';
  const { borderTopColor } = style(box);
  root.dataset.contrast = 'high';
  expect(style(box).borderTopWidth).toBe('2px');
  expect(style(box).borderTopColor).not.toBe(borderTopColor);
  box.focus();
  expect(style(box).outlineColor).toBe('rgb(255, 212, 0)');
});

test.each([
  [undefined, { button: true, shine: true, ring: true, bar: true }],
  ['soft', { button: true, shine: true, ring: true, bar: true }],
  ['bar', { button: false, shine: false, ring: true, bar: true }],
  ['off', { button: false, shine: false, ring: false, bar: false }],
])('animation "%s"', (motion, moving) => {
  if (motion) root.dataset.motion = motion;
  const turns = (element: HTMLElement): boolean => parseFloat(style(element).transitionDuration) > 0;
  expect({
    button: turns(button) || turns(bar.querySelector('button')!),
    shine: style(back.querySelector<HTMLElement>('.back-arrow')!).animationName !== 'none',
    ring: turns(ring),
    bar: turns(bar),
  }).toEqual(moving);
});
