/*
 * Runs initUpdater with a fake component, window, dialog and feed under a fake clock, and checks
 * the state it keeps and what it shows, opens or installs. The updater's tests call start, which
 * wires the fakes and returns a function that calls an updates channel by its short name. The
 * fakes use the variables declared below at the moment they are called, so a test can change an
 * answer midway, and beforeEach resets them. Events emitted on the component play the library's
 * part, while advancing the clock fires the scheduled checks.
 */
import { EventEmitter } from 'node:events';
import type { MessageBoxOptions } from 'electron';
import type { AppUpdater } from 'electron-updater';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { DesktopUpdate } from '../../app/core/desktop-shell';
import { DOWNLOAD_PAGE, UPDATE_FEED } from '../../app/core/settings';
import { isNewer, versionIn } from './feed';
import { initUpdater, type UpdaterOptions } from './updater';

const HOUR = 60 * 60_000;

/** The self-update component, as far as the shell uses it. */
class Component extends EventEmitter {
  /**
   * These three begin with the opposite of what initUpdater sets, so the first test can tell that
   * it changed them.
   */
  autoDownload = false;
  autoInstallOnAppQuit = false;
  logger: unknown = console;
  /**
   * A check resolves with nothing and emits nothing by itself; a test emits the events it needs.
   */
  checkForUpdates = vi.fn(async () => {});
  quitAndInstall = vi.fn();
}

let component: Component;
let windowOpen: boolean;
/**
 * What the page replies when asked about unsaved text. A promise that never settles acts as a page
 * that hangs.
 */
let wouldLose: unknown;
/**
 * Indexes of the buttons to press, one for each box in order. Once the list is empty, every box
 * gets 0, which is "Restart now".
 */
let answers: number[];
let boxes: string[];
let sent: DesktopUpdate[];
let opened: string[];
let restarting: boolean;
const feed = vi.fn<(address: string, options: object) => Promise<Response>>();

beforeEach(() => {
  // The clock must be fake before start runs, because initUpdater sets its timers there.
  vi.useFakeTimers();
  component = new Component();
  windowOpen = true;
  wouldLose = false;
  [answers, boxes, sent, opened, restarting] = [[], [], [], [], false];
  feed.mockReset();
});
afterEach(() => void vi.useRealTimers());

async function start(options: Partial<UpdaterOptions> = {}, isPackaged = true) {
  const channels = new Map<string, () => unknown>();
  const window = {
    isDestroyed: () => false,
    webContents: {
      send: (_: string, state: DesktopUpdate) => void sent.push(state),
      executeJavaScript: async () => wouldLose,
    },
  };
  await initUpdater({
    runtime: {
      app: { getVersion: () => '1.5.9', isPackaged },
      dialog: {
        showMessageBox: async (_: unknown, { message }: MessageBoxOptions) => {
          boxes.push(message);
          return { response: answers.shift() ?? 0 };
        },
      },
      net: { fetch: feed },
    } as never,
    handle: (channel, work) => void channels.set(channel, work as () => unknown),
    // Read at each call, as the updater looks up the window anew each time it needs one.
    mainWindow: () => (windowOpen ? (window as never) : null),
    external: address => void opened.push(address),
    platform: 'win32',
    fromStore: false,
    loadUpdater: async () => component as unknown as AppUpdater,
    isSignedByApple: async () => true,
    setRestarting: value => void (restarting = value),
    ...options,
  });
  return (name: string) => channels.get(`updates:${name}`)?.() as Promise<unknown>;
}

test('an update is downloaded, offered once, and installed when the user agrees', async () => {
  const ask = await start();
  expect(component).toMatchObject({ autoDownload: true, autoInstallOnAppQuit: true, logger: null });
  expect(await ask('state')).toMatchObject({ status: 'idle', version: '1.5.9', available: null, error: '' });
  expect(await ask('install')).toBe(false);
  await vi.advanceTimersByTimeAsync(7999);
  expect(component.checkForUpdates).toHaveBeenCalledTimes(0);
  await vi.advanceTimersByTimeAsync(1);
  // The interval runs from the start, not from the first check. At 8 seconds plus 4 hours, the
  // checks at 8 seconds and at 4 hours have run, which makes two.
  await vi.advanceTimersByTimeAsync(4 * HOUR);
  expect(component.checkForUpdates).toHaveBeenCalledTimes(2);

  answers = [1];
  const download = (version: string): void => {
    component.emit('checking-for-update');
    component.emit('update-available', { version });
    component.emit('download-progress', { percent: 41.6 });
    // Without a percentage, rounding gives NaN, which the updater turns into 0. The 41.6 above
    // becomes 42.
    component.emit('download-progress', {});
    component.emit('update-downloaded', { version });
  };
  download('1.5.10');
  await vi.advanceTimersByTimeAsync(0);
  expect(sent.map(({ status, available, progress }) => [status, available, progress])).toEqual([
    ['checking', null, 0],
    ['downloading', '1.5.10', 0],
    ['downloading', '1.5.10', 42],
    ['downloading', '1.5.10', 0],
    ['ready', '1.5.10', 100],
  ]);
  // The second version also reaches the ready state, but the offer was already made in this run,
  // so no second box appears.
  download('1.5.11');
  await vi.advanceTimersByTimeAsync(0);
  expect(boxes).toEqual(['Zarn 1.5.10 is ready to install.']);

  const question = 'Restart now? Anything typed and not saved will be lost.';
  wouldLose = true;
  // The first install is cancelled with 1. The second finds the list empty and gets 0, so it goes
  // ahead.
  answers = [1];
  expect(await ask('install')).toBe(false);
  expect([boxes.pop(), restarting]).toEqual([question, false]);
  expect(await ask('install')).toBe(true);
  expect([boxes.pop(), restarting]).toEqual([question, true]);
  // The installation is queued with setImmediate, which the fake clock holds until it is advanced.
  await vi.advanceTimersByTimeAsync(0);
  expect(component.quitAndInstall).toHaveBeenCalledTimes(1);
  // If installing fails after the user agreed, the app stays open, so the restarting flag must be
  // taken back.
  component.emit('error', new Error('No installer'));
  expect(restarting).toBe(false);
});

test('the offer to restart asks about typed text too, also when the page does not answer', async () => {
  await start();
  wouldLose = new Promise(() => {});
  // The first answer accepts the offer. The page then has 3000 ms to reply, and its silence counts
  // as unsaved text, so the question follows and the second answer cancels it.
  answers = [0, 1];
  component.emit('update-downloaded', { version: '1.6.0' });
  await vi.advanceTimersByTimeAsync(3000);
  expect(boxes).toEqual([
    'Zarn 1.6.0 is ready to install.',
    'Restart now? Anything typed and not saved will be lost.',
  ]);
  // Gives a queued installation the chance to run; without this step the next expectation would
  // prove nothing.
  await vi.advanceTimersByTimeAsync(0);
  expect(component.quitAndInstall).not.toHaveBeenCalled();
});

test('without a window there is no offer, and the state is kept for the next one', async () => {
  windowOpen = false;
  const ask = await start();
  component.emit('update-downloaded', { version: '1.6.0' });
  expect([boxes, sent, await ask('state')]).toEqual([[], [], expect.objectContaining({ status: 'ready' })]);
});

test.each([
  ['a development run', 'dev', {}, false],
  ['a store copy', 'store', { fromStore: true }, true],
])('%s is never updated', async (_, status, options, isPackaged) => {
  const ask = await start(options, isPackaged);
  // Nine hours would cover the first check and two repeats, at 4 and 8 hours.
  await vi.advanceTimersByTimeAsync(9 * HOUR);
  expect(await ask('check')).toMatchObject({ status });
  expect(component.checkForUpdates).not.toHaveBeenCalled();
  // The channels are registered before the updater gives up on these copies, so the download page
  // still opens.
  await ask('open');
  expect(opened).toEqual([DOWNLOAD_PAGE]);
});

test('failures are reported, and a component that cannot load is one', async () => {
  const ask = await start();
  component.checkForUpdates.mockRejectedValueOnce(new Error('offline'));
  expect(await ask('check')).toMatchObject({ status: 'error', error: 'offline' });
  // The load failure is caught and kept as state, so start itself doesn't reject.
  const broken = await start({ loadUpdater: () => Promise.reject(new Error('missing')) });
  expect(await broken('state')).toMatchObject({ status: 'error', error: 'missing' });
});

describe('on a Mac', () => {
  const mac = { platform: 'darwin' } as const;
  const answer = (text: string, status = 200): void =>
    void feed.mockImplementation(async () => new Response(text, { status }));

  test.each([
    ['version: 1.5.10\nfiles:', 'available', '1.5.10', ''],
    ["files: []\nversion: '1.6.0'", 'available', '1.6.0', ''],
    ['version: 1.5.9', 'current', null, ''],
    ['<html>version: 9.9.9</html>', 'current', null, ''],
  ])('without an Apple signature, the feed %j gives "%s"', async (text, status, available, error) => {
    const ask = await start({ ...mac, isSignedByApple: async () => false });
    answer(text);
    await vi.advanceTimersByTimeAsync(8000);
    expect(await ask('state')).toMatchObject({ status, available, error, url: DOWNLOAD_PAGE });
    expect(await ask('install')).toBe(false);
    const headers = { 'Cache-Control': 'no-cache', 'User-Agent': 'Zarn/1.5.9' };
    // Only the scheduled check has asked so far. Asking to install fetches nothing, and returns
    // false because the feed checks use no component.
    expect(feed.mock.calls).toEqual([[`${UPDATE_FEED}latest-mac.yml`, expect.objectContaining({ headers })]]);
    answer('', 404);
    expect(await ask('check')).toMatchObject({ status: 'error', error: 'The update server answered 404' });
  });

  test('only a failure about the signature changes to the feed', async () => {
    const ask = await start(mac);
    component.emit('error', new Error('net::ERR_INTERNET_DISCONNECTED'));
    expect(await ask('state')).toMatchObject({ status: 'error' });
    // The same failure arrives twice, as an event and as a rejection. The event switches to the
    // feed checks and drops the component, so the rejection is ignored and the state stays at
    // checking.
    component.checkForUpdates.mockImplementationOnce(async () => {
      component.emit('checking-for-update');
      const failure = new Error('Code Signature at URL did not pass validation');
      component.emit('error', failure);
      throw failure;
    });
    expect(await ask('check')).toMatchObject({ status: 'checking', error: '' });
    component.emit('error', new Error('late'));
    answer('version: 1.5.9');
    // The switch cleared the component's timers and started new ones, so the feed is read at 8
    // seconds and at 4 hours, while the component keeps its single call.
    await vi.advanceTimersByTimeAsync(8000 + 4 * HOUR);
    expect(await ask('state')).toMatchObject({ status: 'current', error: '' });
    expect([feed.mock.calls.length, component.checkForUpdates.mock.calls.length]).toEqual([2, 1]);
  });
});

test('versions compare as numbers', () => {
  // As text, 1.5.10 would sort before 1.5.9. In the other pairs the leading v is dropped, a
  // missing part counts as 0, and so does the x, leaving 6 against 5 to decide.
  const newer = [
    ['1.5.10', '1.5.9'],
    ['v2.0', '1.9.9'],
    ['1.6.x', '1.5.9'],
  ];
  for (const [version = '', than = ''] of newer)
    expect([isNewer(version, than), isNewer(than, version)]).toEqual([true, false]);
  // Only three parts are compared, so a fourth makes no difference. The version must stand on the
  // same line as its key, so a line break between them gives null.
  expect([isNewer('1.5.9.1', '1.5.9'), versionIn('version:\n1.2.3')]).toEqual([false, null]);
});
