/*
 * Imports the install module once, so the prompt it holds and its installed flag carry over from
 * test to test. Each test gets a fresh hidden button, then dispatches the browser's install events
 * by hand or fakes the signs of a device. The checks look at whether the button is listed, what
 * installState() reports and which sheet opens.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { initInstall, installState } from './install';

let row: HTMLButtonElement;
beforeEach(() => {
  document.body.innerHTML = '<button hidden>Install Zarn</button>';
  row = document.body.querySelector('button') as HTMLButtonElement;
});
const here = location.href;
afterEach(() => {
  vi.restoreAllMocks();
  // The Android case below adds a query to the address, which would make later tests count as
  // installed too.
  history.replaceState(null, '', here);
});

const offer = (outcome: 'accepted' | 'dismissed'): Event & { prompt: () => Promise<void> } => {
  // A second call rejects, as in a browser, where a prompt can be shown once.
  const prompt = vi.fn().mockResolvedValueOnce(undefined).mockRejectedValue(new Error('Shown already'));
  const event = new Event('beforeinstallprompt', { cancelable: true });
  return Object.assign(event, { prompt, userChoice: Promise.resolve({ outcome }) });
};
const title = (): string | null | undefined => document.querySelector('.sheet')?.getAttribute('aria-label');

test('the prompt offered before the gates is held for the row, which goes once it is accepted', async () => {
  const event = offer('accepted');
  // The row isn't handed over yet, so the module can only hold the event; initInstall lists the
  // row afterwards.
  window.dispatchEvent(event);
  expect(event.defaultPrevented).toBe(true);
  expect(installState()).toEqual({ standalone: false, canPrompt: true, ios: false });
  initInstall(row);
  expect(row.hidden).toBe(false);
  row.click();
  await expect.poll(() => row.hidden).toBe(true);
  expect(event.prompt).toHaveBeenCalledOnce();
  expect(installState().canPrompt).toBe(false);
});

test('a prompt can be shown once: after a no, the row opens the steps', async () => {
  initInstall(row);
  const event = offer('dismissed');
  // The first test ended with installed true, which makes initInstall hide the row. A new offer
  // resets that flag and lists the row.
  window.dispatchEvent(event);
  row.click();
  await expect.poll(() => event.prompt).toHaveBeenCalled();
  expect(row.hidden).toBe(false);
  // ask() dropped the held prompt before showing it, so this click finds none and opens the help.
  row.click();
  await expect.poll(() => title()).toBe('Install Zarn');
  expect(document.querySelector('.install-steps')?.textContent).toContain('Firefox');
  expect(document.querySelector('.sheet')?.textContent).not.toContain('seven days');
});

test('an app that reports itself installed takes the row away', () => {
  initInstall(row);
  window.dispatchEvent(new Event('appinstalled'));
  expect(row.hidden).toBe(true);
});

test('an iPhone gets its own steps, and learns what its browser deletes', async () => {
  vi.spyOn(navigator, 'vendor', 'get').mockReturnValue('Apple Computer, Inc.');
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Mozilla/5.0 (iPhone; CPU iPhone OS 17_0)');
  expect(installState().ios).toBe(true);
  initInstall(row);
  row.click();
  await expect.poll(() => title()).toBe('Install Zarn');
  expect(document.querySelector('.install-steps')?.textContent).toContain('Add to Home Screen');
  expect(document.querySelector('.sheet')?.textContent).toContain('used Safari for seven days');
});

test.each([
  {
    where: 'the desktop shell',
    make: () => vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Chrome/120 ZarnDesktop/1.5.2'),
  },
  { where: 'the Android app', make: () => history.replaceState(null, '', '?src=play&a=1') },
  {
    where: 'the Android app, by the page it came from',
    make: () =>
      vi
        .spyOn(document, 'referrer', 'get')
        .mockReturnValue('android-app://app.fenbrook.zarn/https/zarn.example/'),
  },
  {
    where: 'a window of its own',
    make: () =>
      vi
        .spyOn(window, 'matchMedia')
        .mockImplementation(query => ({ matches: query === '(display-mode: standalone)' }) as MediaQueryList),
  },
])('in $where there is nothing to install', ({ make }) => {
  make();
  // Shown first, so that it is initInstall that hides the row and not its markup.
  row.hidden = false;
  initInstall(row);
  expect(row.hidden).toBe(true);
  expect(installState().standalone).toBe(true);
});
