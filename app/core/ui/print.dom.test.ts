/*
 * Checks that `printElement` shows one element alone for printing and then restores the page, with
 * `window.print` mocked so that no dialog blocks the run. The main test drives the clock by hand
 * to cover the delay before printing and the late clean-up.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { h } from '../base/element';
import { printElement } from './print';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

/**
 * Reads both traces of a running print. `[false, undefined]` means that the page is restored.
 */
const printing = (): [boolean, string | undefined] => [
  document.body.classList.contains('print-cs'),
  document.getElementById('print-root')?.textContent,
];

test('one element is printed alone, and the page is back once that ended, or 90 seconds later', async () => {
  // Must come before the first `printElement` call, so that its timers are faked too.
  vi.useFakeTimers();
  const print = vi.spyOn(window, 'print').mockReturnValue();
  // Not awaited yet, since it can't resolve until the clock is advanced.
  const opened = printElement(h('p', null, 'Call sheet'));
  expect(print).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(60);
  expect(print).toHaveBeenCalledOnce();
  // After the dialog, it waits for what other windows did meanwhile.
  await vi.advanceTimersByTimeAsync(10);
  expect(await opened).toBe(true);
  expect(printing()).toEqual([true, 'Call sheet']);
  dispatchEvent(new Event('afterprint'));
  expect(printing()).toEqual([false, undefined]);

  void printElement(h('p', null, 'Call sheet'));
  await vi.advanceTimersByTimeAsync(60);
  // Replaces the print before it, whose holder and timer are removed. The 90 seconds count from
  // here: at 89,999 ms the invoice is still in place, and one more millisecond removes it.
  void printElement(h('p', null, 'Invoice'));
  await vi.advanceTimersByTimeAsync(89_999);
  expect([printing(), document.querySelectorAll('#print-root').length]).toEqual([[true, 'Invoice'], 1]);
  await vi.advanceTimersByTimeAsync(1);
  expect(printing()).toEqual([false, undefined]);
  // Three prints have run, but the styles are added once and then reused.
  expect(document.querySelectorAll('#cs-print-css')).toHaveLength(1);
});

test('where nothing can be printed, the user is told', async () => {
  vi.spyOn(window, 'print').mockImplementation(() => {
    throw new Error('No printing in here');
  });
  expect(await printElement(h('p', null, 'Call sheet'))).toBe(false);
  await expect.element(page.getByText('Printing is not available here; use Save PDF')).toBeVisible();
  expect(printing()).toEqual([false, undefined]);
});
