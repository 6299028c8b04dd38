import { expect, test, vi } from 'vitest';
import { h } from '../base/element';
import { printElement } from './print';

// The shell puts its bridge on the page before any script runs.
const { picker } = await vi.hoisted(async () => {
  // Imported dynamically, because the static imports have not run yet at this point.
  const { standInPhone } = await import('../fixtures/phone-shell');
  const phone = standInPhone();
  Object.assign(globalThis, { zarnPhone: phone.shell });
  return { picker: phone.services.DocumentPicker };
});

test('on the phone, its own print sheet opens: closed, it leaves the page as it was, and a failure is reported', async () => {
  const toasts = (): (string | null)[] =>
    [...document.querySelectorAll('.toast')].map(({ textContent }) => textContent);
  const done = (): Promise<void> => expect.poll(() => document.getElementById('print-root')).toBeNull();
  // Closing the sheet without printing still counts as opened, so the result is true and no toast
  // appears.
  picker.print.mockResolvedValueOnce({ printed: false });
  expect(await printElement(h('p', null, 'Call sheet'))).toBe(true);
  await done();
  expect([picker.print.mock.calls.length, toasts()]).toEqual([1, []]);

  // A rejection takes the other path: the page is restored, a toast appears and the result is
  // false.
  picker.print.mockRejectedValueOnce(new Error('No printer'));
  expect(await printElement(h('p', null, 'Call sheet'))).toBe(false);
  await done();
  expect(toasts()).toEqual(['Printing is not available here; use Save PDF']);
});
