/**
 * Keeps the app up to date: registers the service worker, asks the server for newer builds, and notices when one has
 * taken over. All of this is part of the first download, because this page's other chunks may be gone by then.
 */
import { signal } from '../core/base/signal';
import type { DesktopShell, DesktopUpdate } from '../core/desktop-shell';
import { BUILD, BUILT, VERSION } from '../core/version';

/** Whether the app opens without a connection, or what it lacks for that. */
export type OfflineCopy =
  | 'complete'
  | 'fetching'
  /** A file could not be fetched or stored. */
  | 'incomplete'
  /** The browser stores no files in this window, which can be a private one. */
  | 'refused'
  /** The address has no https. */
  | 'insecure'
  /** The browser has no workers, or none in this window. */
  | 'unsupported';

interface UpdateState {
  version: string;
  build: string;
  built: string;
  /** A newer build has taken over. Only a reload brings it to this page. */
  ready: boolean;
  offlineCopy: OfflineCopy;
  /** The time of the last check that reached the server, in epoch ms. 0 for none. */
  lastCheck: number;
  /** Whether the latest check failed. */
  failed: boolean;
  /** A newer build is being fetched. */
  coming: boolean;
  /** A newer build could not be fetched or stored. */
  incomplete: boolean;
  /** What the desktop shell last reported about its own updater. */
  desktop: ShellUpdate | undefined;
}

/** A call that fails gives only the status and the error. */
type ShellUpdate = Pick<DesktopUpdate, 'status'> & Partial<DesktopUpdate>;

const MINUTE = 60_000;
const CHECK_EVERY = 60 * MINUTE;
/** The shortest time between two checks, and the one after a check that failed. */
const PAUSE = 10 * MINUTE;
const PAUSE_AFTER_FAILURE = 5000;
/** How soon a first offline copy that failed is tried again. The time doubles with every failure. */
const RETRY_AFTER = MINUTE;
/** How long a check waits for the server. A poor connection can leave a request without an answer for minutes. */
const WAIT_FOR_ANSWER = 20_000;
/** How long a check that the user asked for waits for a newer build to take over. */
const WAIT_FOR_UPDATE = 20_000;
/** The old worker can still answer a request, which leaves an empty cache behind. */
const CLEAN_UP_AFTER = 3000;

let reg: ServiceWorkerRegistration | undefined;
let ready = false;
let last = 0;
let asked = 0;
let failed = false;
/** Whether the last installation of a worker failed. */
let incomplete = false;
/** Whether the browser stores no files in this window. */
let refused = false;
/** Whether the next worker that takes over replaces one of an older build. */
let controlled = false;
let shellUpdate: ShellUpdate | undefined;

/** The desktop shell, which has an updater of its own. */
export const desktop = (): DesktopShell | undefined => globalThis.zarnDesktop;

const changed = signal();
/** Listens for changes of the update state. Returns a function that stops listening. */
export const onChange = changed.on;

export const updateState = (): UpdateState => ({
  version: VERSION,
  build: BUILD,
  built: BUILT,
  ready,
  offlineCopy: offlineCopy(),
  lastCheck: last,
  failed,
  // Without an active worker, the first offline copy is being fetched, which is no update.
  coming: !ready && !!reg?.active && !!(reg.installing ?? reg.waiting),
  incomplete: !ready && !!reg?.active && incomplete,
  desktop: shellUpdate,
});

/** The desktop shell's installer brings the app's files, so a worker would only keep old ones. */
const worker = (): ServiceWorkerContainer | undefined =>
  !desktop() && location.protocol.startsWith('http') ? navigator.serviceWorker : undefined;

function offlineCopy(): OfflineCopy {
  if (!worker()) return isSecureContext ? 'unsupported' : 'insecure';
  if (reg?.active) return 'complete';
  if (reg?.installing ?? reg?.waiting) return 'fetching';
  if (refused) return 'refused';
  return failed || incomplete ? 'incomplete' : 'fetching';
}

function arrived(): void {
  if (ready) return;
  ready = true;
  changed.emit();
}

/**
 * Notices when a newer build takes over. Call it at the start: while the app is locked, a newer build can replace the
 * one that this page came from.
 */
export function watchForUpdates(): void {
  const container = worker();
  if (!container) return;
  const askWorker = (question: 'build' | 'cleanup'): void => container.controller?.postMessage(question);

  container.addEventListener(
    'message',
    ({ data }: MessageEvent<{ type?: string; build?: string } | null>) => {
      if (data?.type === 'build' && data.build && data.build !== BUILD) arrived();
    },
  );
  controlled = !!container.controller;
  container.addEventListener('controllerchange', () => {
    if (!container.controller) {
      // The browser dropped the worker, for example because the user cleared the site's data.
      controlled = false;
      return installationEnded(false);
    }
    if (controlled) arrived();
    controlled = true;
    // The first worker of a page is no update, unless the server got a newer build in between.
    askWorker('build');
    setTimeout(() => askWorker('cleanup'), CLEAN_UP_AFTER);
  });
  askWorker('build');
}

/** Registers the worker and starts the checks. Call it once the gates are passed. */
export function initUpdates(): void {
  const shell = desktop();
  if (shell) {
    void removeWorkers();
    shell.onStatus?.(setShellUpdate);
    // A shell without an answer leaves the panel in its first state.
    shell.updateState?.().then(setShellUpdate, () => {});
    return;
  }
  const container = worker();
  if (!container) return;
  // A first visit's own downloads come first.
  if (document.readyState === 'complete') void check(container);
  else addEventListener('load', () => void check(container), { once: true });

  setInterval(checkAgain, CHECK_EVERY);
  document.addEventListener('visibilitychange', () => document.hidden || checkAgain());
  addEventListener('online', checkAgain);
}

function setShellUpdate(state: ShellUpdate): void {
  shellUpdate = state;
  changed.emit();
}

async function removeWorkers(): Promise<void> {
  try {
    const found = await navigator.serviceWorker.getRegistrations();
    await Promise.all(found.map(old => old.unregister()));
  } catch {
    // The desktop shell may have switched service workers off.
  }
}

const sleep = (ms: number): Promise<void> => new Promise(resolve => setTimeout(resolve, ms));

/**
 * Lets the browser look for a newer worker. Registers the worker if the browser doesn't know it: on the first visit,
 * after a failed first installation, and after the user has cleared the site's data.
 */
async function registerOrUpdate(container: ServiceWorkerContainer): Promise<void> {
  const known = await container.getRegistration();
  // Another app's worker can be in charge of the folder above.
  const isOwn = known?.scope === new URL('./', location.href).href;
  if (!isOwn || !(known.active ?? known.waiting ?? known.installing)) {
    controlled = false;
    return follow(await container.register('sw.js', { updateViaCache: 'none' }));
  }
  follow(known);
  // An update would wait for the end of the first installation.
  if (!known.active) return;
  await known.update();
  if (!known.installing) incomplete = false;
}

function follow(registration: ServiceWorkerRegistration): void {
  if (reg === registration) return;
  reg = registration;
  reg.waiting?.postMessage('skip-waiting');
  const followUpdate = (): void => {
    const next = registration.installing;
    if (next) incomplete = false;
    // A worker's first `statechange` tells whether its installation succeeded.
    next?.addEventListener('statechange', () => installationEnded(next.state !== 'redundant'), {
      once: true,
    });
    next?.addEventListener('statechange', changed.emit);
    changed.emit();
  };
  reg.addEventListener('updatefound', followUpdate);
  followUpdate();
}

function installationEnded(whole: boolean): void {
  incomplete = !whole;
  if (whole) retryIn = RETRY_AFTER;
  else retryFirstCopy();
  changed.emit();
}

let retry = 0;
let retryIn = RETRY_AFTER;

/** Tries again soon if there is no offline copy yet: the user may be about to go where there is no connection. */
function retryFirstCopy(): void {
  if (reg?.active) return;
  clearTimeout(retry);
  retry = window.setTimeout(checkAgain, retryIn);
  retryIn = Math.min(2 * retryIn, CHECK_EVERY);
}

const storesFiles = (): Promise<boolean> =>
  caches.keys().then(
    () => true,
    () => false,
  );

/** Asks the server for a newer build. Returns false if it can't be reached. */
async function check(container: ServiceWorkerContainer): Promise<boolean> {
  asked = Date.now();
  const answered = registerOrUpdate(container).then(
    () => {
      refused = false;
      return true;
    },
    async () => {
      refused = !reg?.active && !(await storesFiles());
      return false;
    },
  );
  failed = !(await Promise.race([answered, sleep(WAIT_FOR_ANSWER)]));
  if (failed) retryFirstCopy();
  else last = Date.now();
  changed.emit();
  return !failed;
}

function checkAgain(): void {
  const least = failed || incomplete ? PAUSE_AFTER_FAILURE : PAUSE;
  const container = worker();
  // The first check waits until the page has loaded.
  if (container && asked && !ready && Date.now() - asked > least) void check(container);
}

interface CheckResult {
  status: 'ready' | 'downloading' | 'current' | 'offline' | 'unsupported';
  version?: string;
  build?: string;
}

async function checkInShell(shell: DesktopShell): Promise<ShellUpdate> {
  let state: ShellUpdate = { status: 'idle' };
  try {
    state = (await shell.checkForUpdates?.()) ?? state;
  } catch (failure) {
    state = { status: 'error', error: failure instanceof Error ? failure.message : '' };
  }
  setShellUpdate(state);
  return state;
}

/** Asks the server now, and waits a while for a newer build to take over. */
export async function checkForUpdates(): Promise<CheckResult | ShellUpdate> {
  const shell = desktop();
  if (shell) return checkInShell(shell);
  const container = worker();
  if (!container) return { status: 'unsupported' };
  if (!(await check(container))) return { status: 'offline' };
  const next = reg?.installing ?? reg?.waiting;
  if (next && !ready) {
    reg?.waiting?.postMessage('skip-waiting');
    const isOver = (): boolean => ready || next.state === 'activated' || next.state === 'redundant';
    await Promise.race([changed.until(isOver), sleep(WAIT_FOR_UPDATE)]);
  }
  const { coming } = updateState();
  return { status: ready ? 'ready' : coming ? 'downloading' : 'current', version: VERSION, build: BUILD };
}
