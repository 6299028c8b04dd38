/*
 * Opens the display settings sheet and works it with key presses and clicks, then checks the root
 * element's data attributes, the ARIA state and the computed styles. Escape after each test closes
 * the sheet, and the stored preferences are removed.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../styles.css';
import { PREFS } from '../../core/keys';
import { openDisplaySettings } from './display-panel';

/**
 * `dataset` is live, so this one reference shows each later change.
 */
const marks = document.documentElement.dataset;
const focused = (): string | null => document.activeElement?.textContent ?? null;
const chosen = (label: string): (string | null)[] =>
  [...document.querySelectorAll(`[aria-label="${label}"] :is([aria-pressed=true], [aria-checked=true])`)].map(
    ({ textContent }) => textContent,
  );

afterEach(async () => {
  await userEvent.keyboard('{Escape}');
  localStorage.removeItem(PREFS);
});

test('every choice is made by keyboard, and keeps the focus', async () => {
  openDisplaySettings(() => {});
  // The first Enter unfolds the theme list. The next two Tabs pass "Follow device" and land on
  // "Light", which the second Enter chooses.
  await userEvent.keyboard('{Tab}{Tab}{Enter}{Tab}{Tab}{Enter}');
  expect([focused(), marks.scheme, chosen('Appearance')]).toEqual(['Light', 'light', ['Light']]);

  document.querySelector<HTMLElement>('[data-fk="palette:noir"]')!.focus();
  await userEvent.keyboard(' ');
  expect(marks.palette).toBe('noir');
  expect(focused()).toContain('Noir');
  expect(chosen('Colour theme')).toHaveLength(1);
  expect(document.querySelector('.fold summary')?.textContent).toContain('Noir · light');
  expect(getComputedStyle(document.body).backgroundColor).toBe('rgb(243, 243, 244)');

  // "Standard" stands in three groups: the focus stays in the one that was used.
  document.querySelector<HTMLElement>('[data-fk="targets:normal"]')!.focus();
  await userEvent.keyboard('{Tab}{Enter}');
  expect([focused(), marks.targets, chosen('Button size')]).toEqual([
    'Extra large',
    'large',
    ['Extra large'],
  ]);
  expect(document.activeElement!.getBoundingClientRect().height).toBeGreaterThanOrEqual(54);
});

test('the tour starts once the sheet is gone', async () => {
  // Records whether a sheet is still in the page at the moment the tour starts.
  const tour = vi.fn(() => document.querySelector('.sheet'));
  openDisplaySettings(tour);
  await userEvent.click(
    [...document.querySelectorAll('.sheet button')].find(its => its.textContent.includes('tour'))!,
  );
  // The start is delayed by a timer, so the result has to be polled for.
  await expect.poll(() => tour).toHaveReturnedWith(null);
});
