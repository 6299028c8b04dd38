/*
 * Runs the real update modules in a browser and checks what the user sees: the panel, the bar, the
 * question before a reload and the toasts. The service worker container and the desktop shell are
 * replaced by objects that each test steers by hand. The first test is one long timeline on a fake
 * clock, in which every step builds on the state left by the one before. The variables of
 * `updates.ts` are not reset between tests, so a build that is ready after the first test stays
 * ready for the later ones.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { page as view } from 'vitest/browser';
import { find, press, pressNow, texts, until } from '../../test/dom';
import { h } from '../core/base/element';
import type { DesktopShell, DesktopUpdate } from '../core/desktop-shell';
import { pageLocation } from '../core/store/device';
import { openForm } from '../core/ui/form/form';
import { holdDraft } from '../core/ui/held-drafts';
import { toast } from '../core/ui/messages';
import { sheet } from '../core/ui/sheet';
import type { LivePanel } from '../core/ui/settings-section';
import { BUILD } from '../core/version';
import '../styles.css';
import { plug, start } from './plug';
import { reloadNow } from './reload';
import { showBar } from './update-bar';
import { panels } from './update-panel';

const MINUTE = 60_000;

/** Stands in for the browser's service worker registration, whose checks a test can let fail. */
class Registration extends EventTarget {
  /**
   * `registerOrUpdate` compares this with the page's folder. With another scope, every check would
   * register again instead of calling `update`.
   */
  readonly scope = new URL('./', location.href).href;
  active: object | null = null;
  installing: ServiceWorker | null = null;
  readonly waiting = null;
  readonly update = vi.fn(() => Promise.resolve());
}

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

const WORKS_OFFLINE = 'Zarn works offline on this device.';
const CHECK = 'Check for updates';

test('a page gets its offline copy, and then checks for updates until one arrives', async () => {
  vi.useFakeTimers({ now: new Date(2026, 5, 1, 9, 30) });
  const container = navigator.serviceWorker;
  let registration = new Registration();
  let known: Registration | undefined;
  // The mocks below read `controller` and `known` at each call, so a step changes what the page
  // sees by assigning them.
  let controller: { postMessage: () => void } | null = null;
  vi.spyOn(container, 'controller', 'get').mockImplementation(() => controller as ServiceWorker | null);
  vi.spyOn(container, 'getRegistration').mockImplementation(async () => known as never);
  // Every call makes a new object, as `follow` ignores a registration that it already knows.
  const register = vi.spyOn(container, 'register').mockImplementation(async () => {
    known = registration = new Registration();
    startInstalling();
    return registration as never;
  });
  // `installing` has to be set before the event goes out, because the page's listener reads the
  // new worker from it.
  const startInstalling = (): void => {
    registration.installing = Object.assign(new EventTarget(), { state: 'installing' }) as ServiceWorker;
    registration.dispatchEvent(new Event('updatefound'));
  };
  // Ends the installation as a browser would: the worker leaves `installing`, and its `state` is
  // set before `statechange` is sent, since the listeners read the state from the worker.
  const endInstalling = (state: ServiceWorkerState): void => {
    const worker = registration.installing;
    registration.installing = null;
    if (state === 'activated') registration.active = worker;
    worker?.dispatchEvent(Object.assign(new Event('statechange'), Object.assign(worker, { state })));
  };
  const fire = (type: string, data?: unknown): void =>
    void container.dispatchEvent(Object.assign(new Event(type), { data }));
  const bars = (): string[] => texts('.update-bar > span');
  const panel = panels[0]?.draw() as LivePanel;
  document.body.append(panel.el);
  const shown = (): string[] => texts(':is(p, button):not([hidden])', panel.el);

  plug();
  // Both calls must fail to give `refused`. If only `register` failed, `caches.keys` would show
  // that files can be stored, and the panel would say `incomplete`.
  register.mockRejectedValueOnce(new DOMException('', 'SecurityError'));
  vi.spyOn(caches, 'keys').mockRejectedValueOnce(new DOMException('', 'SecurityError'));
  start();
  await vi.advanceTimersByTimeAsync(0);
  expect(shown()).toEqual([expect.stringContaining('the browser stores no files here'), CHECK]);

  // The page tries again by itself, and less often each time.
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(shown()).toEqual([expect.stringContaining('are still being stored'), CHECK]);
  // The browser drops a registration whose first installation fails.
  known = undefined;
  // This second failure in a row finds the wait doubled to two minutes. So the count is still 2 at
  // 09:32 and becomes 3 at 09:33.
  endInstalling('redundant');
  expect(shown()).toEqual([expect.stringContaining('some of its files could not be fetched'), CHECK]);
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(register).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(register).toHaveBeenCalledTimes(3);
  controller = { postMessage: vi.fn() };
  endInstalling('activated');
  // No worker was in control before, so this takeover counts as the first copy and not as an
  // update. The message with the page's own `BUILD` confirms it.
  fire('controllerchange');
  fire('message', { type: 'build', build: BUILD });
  expect(shown()).toEqual([
    WORKS_OFFLINE,
    'Up to date · checked 09:33. New versions are fetched in the background whenever you open Zarn.',
    CHECK,
  ]);
  await vi.advanceTimersByTimeAsync(3000);
  expect(controller.postMessage).toHaveBeenLastCalledWith('cleanup');

  // The user clears the site's data.
  registration.active = null;
  known = undefined;
  controller = null;
  fire('controllerchange');
  expect(shown()[0]).toContain('doesn’t work offline yet');
  // The successful installation had set the wait back to one minute. Without that, the next try
  // would come only after four.
  await vi.advanceTimersByTimeAsync(MINUTE);
  controller = { postMessage: vi.fn() };
  endInstalling('activated');
  fire('controllerchange');
  expect([shown()[0], bars()]).toEqual([WORKS_OFFLINE, []]);
  // Taken only now, because each registration has its own `update` mock and the last `register`
  // made a new one.
  const checks = registration.update;

  // Moves the clock, then sends `online`, which checks only if the pause is over. The total number
  // of calls shows whether it was.
  const checksAfter = async (ms: number): Promise<number> => {
    await vi.advanceTimersByTimeAsync(ms);
    dispatchEvent(new Event('online'));
    await vi.advanceTimersByTimeAsync(0);
    return checks.mock.calls.length;
  };
  // The last check was at 09:34. Nine minutes are less than the ten-minute pause, and two more
  // make eleven, so the next call gets through.
  expect(await checksAfter(9 * MINUTE)).toBe(0);
  checks.mockRejectedValueOnce(new TypeError('offline'));
  expect(await checksAfter(2 * MINUTE)).toBe(1);
  expect(shown()[1]).toBe('Could not check for updates (no connection). Last checked 09:34.');
  // After a failure the pause is five seconds: four are too few, and two more make six.
  expect(await checksAfter(4000)).toBe(1);
  expect(await checksAfter(2000)).toBe(2);
  expect(await checksAfter(9 * MINUTE)).toBe(2);

  // The server takes the request, and never answers.
  checks.mockReturnValueOnce(new Promise(() => {}));
  pressNow(CHECK);
  // `check` gives up after exactly this time and counts the silence as a failure.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(shown().slice(1)).toEqual([
    expect.stringMatching(/^Could not check for updates \(no connection\)/),
    CHECK,
  ]);

  checks.mockImplementation(async () => startInstalling());
  pressNow(CHECK);
  await vi.advanceTimersByTimeAsync(1000);
  // The check has its answer, but `checkForUpdates` still waits for the new worker to finish, so
  // the button keeps its busy label.
  expect(shown().slice(1)).toEqual(['A new version is downloading…', 'Checking…']);
  endInstalling('redundant');
  await vi.advanceTimersByTimeAsync(0);
  expect(shown()).toEqual([
    WORKS_OFFLINE,
    expect.stringContaining('A new version could not be downloaded'),
    CHECK,
  ]);
  // A failed download also shortens the pause to five seconds. This is the fifth call, after two
  // by `online` and two by the button.
  expect(await checksAfter(6000)).toBe(5);
  fire('controllerchange');
  await vi.advanceTimersByTimeAsync(0);
  // A second sign of the newer build changes nothing, as `arrived` returns early. There is still
  // one bar.
  fire('message', { type: 'build', build: 'another' });
  expect(bars()).toEqual(['Zarn has been updated.']);
  expect(shown().map(words => words.trim())).toEqual([
    WORKS_OFFLINE,
    'A new version has been downloaded. Reload to use it.',
    '↻ Reload now',
  ]);
  // Once a build is ready, neither the hourly timer nor `online` starts another check.
  expect(await checksAfter(120 * MINUTE)).toBe(5);
});

const textBox = (more = {}): HTMLInputElement => h('input', { value: 'typed', ...more });

test.each<[string, () => unknown, asks: boolean]>([
  ['nothing is typed', () => h('div'), false],
  [
    'a draft is on the page',
    () => document.getElementById('page')?.append(textBox({ 'data-draft': true })),
    true,
  ],
  ['a draft is held', () => holdDraft('note', true), true],
  ['a box saves itself', () => document.getElementById('page')?.append(textBox()), false],
  ['a sheet has text', () => sheet('Sheet', textBox()), true],
  ['a sheet has only a choice', () => sheet('Sheet', textBox({ type: 'checkbox' })), false],
  ['a sheet has text to copy', () => sheet('Sheet', textBox({ readOnly: true })), false],
  [
    'a form is empty',
    () =>
      openForm({
        title: 'Form',
        fields: [{ key: 'a', label: 'A', type: 'text' }],
        onSave: () => {},
      } as never),
    true,
  ],
])('when %s, a reload asks only if text would be lost', async (_, prepare, asks) => {
  // Has to exist before `prepare`, since some rows append their box to it.
  document.body.append(h('div', { id: 'page' }));
  const reload = vi.spyOn(pageLocation, 'reloadIn').mockReturnValue();
  // The user answers no. A row that asks therefore ends in `[1, 0]`, one question and no reload,
  // and the others in `[0, 1]`.
  const confirm = vi.spyOn(window, 'confirm').mockReturnValue(false);
  prepare();
  await reloadNow();
  // `afterEach` empties the body but leaves its attributes, and `wouldLose` looks for
  // `data-draft-held` there. A draft still held would make later rows ask.
  holdDraft('note', false);
  expect([confirm.mock.calls.length, reload.mock.calls.length]).toEqual(asks ? [1, 0] : [0, 1]);
});

test('with the largest text, a toast stays clear of the update bar', async () => {
  await view.viewport(320, 568);
  document.documentElement.dataset.text = 'xlarge';
  toast('The first toast was there before the bar');
  showBar();
  // One toast is older than the bar and one is newer, so both orders are measured.
  toast('The second toast came after it');
  const bar = find('.update-bar').getBoundingClientRect();
  for (const note of document.querySelectorAll('.toast'))
    expect(note.getBoundingClientRect().bottom).toBeLessThan(bar.top);
  // `afterEach` clears only the body, so the text size on the root element is taken back here.
  delete document.documentElement.dataset.text;
});

test('in the desktop app, the panel follows the shell’s updater', async () => {
  const state = { version: '1.5.2', available: '1.6.0', progress: 0, url: '', error: '' };
  // Does nothing until `start` hands its listener to `onStatus`; from then on it plays the shell's
  // reports.
  let report: NonNullable<Parameters<NonNullable<DesktopShell['onStatus']>>[0]> = () => {};
  const shell = {
    onStatus(listener: typeof report) {
      report = listener;
      return () => {};
    },
    // Never settles, so the panel's state comes from `report` alone.
    updateState: () => new Promise<never>(() => {}),
    checkForUpdates: vi.fn(() => Promise.reject(new Error('the shell is closing'))),
    installUpdate: vi.fn(async () => true),
    openDownload: vi.fn(async () => {}),
  } satisfies DesktopShell;
  vi.stubGlobal('zarnDesktop', shell);
  onTestFinished(() => void vi.unstubAllGlobals());
  const panel = panels[0]?.draw() as LivePanel;
  onTestFinished(panel.destroy);
  document.body.append(panel.el);
  const shown = (): string[] => texts(':is(p, button):not([hidden])', panel.el);

  expect(shown()).toEqual(['Zarn checks for new versions when it starts and every few hours.', CHECK]);
  start();
  const rows: [Partial<DesktopUpdate> & Pick<DesktopUpdate, 'status'>, string[]][] = [
    [{ status: 'dev' }, ['Development run: updates are only checked in the installed app.']],
    [{ status: 'store' }, ['Updates come from the store this copy was installed from.']],
    [{ status: 'checking' }, ['Checking for updates…', CHECK]],
    [{ status: 'downloading' }, ['Downloading Zarn 1.6.0… 0%', CHECK]],
    [{ status: 'current' }, ['Up to date.', CHECK]],
    [{ status: 'error' }, ['Could not check for updates (no connection).', 'Open the download page', CHECK]],
    [{ status: 'available' }, ['Zarn 1.6.0 is available to download.', '⤓ Download the new version', CHECK]],
    [{ status: 'ready' }, ['Zarn 1.6.0 is ready to install.', '↻ Restart to update', CHECK]],
  ];
  // Each row overrides only part of `state`. The row for `error` keeps the empty text, which is
  // why its line says "no connection".
  for (const [change, expected] of rows) {
    report({ ...state, ...change });
    expect(shown()).toEqual(expected);
  }
  pressNow('↻ Restart to update');
  expect(shell.installUpdate).toHaveBeenCalledTimes(1);
  // The shell's rejected promise becomes the status `error` with the message of the thrown
  // `Error`, which the panel then shows.
  await press(CHECK);
  await until(() => shown()[0] === 'Could not check for updates (the shell is closing).');
  pressNow('Open the download page');
  expect(shell.openDownload).toHaveBeenCalledTimes(1);

  // `start` set this function because a shell is present. It looks at the page on each call, so
  // opening the sheet is enough to change the answer.
  expect(window.huvoWouldLose?.()).toBe(false);
  sheet('Sheet', textBox());
  expect(window.huvoWouldLose?.()).toBe(true);
});
