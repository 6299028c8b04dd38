/** Shows the prompter on the linked device or in a window on a second screen. This window becomes its remote. */
import { byId, subscribe } from '../../core/store/database';
import { hidesData, uncovered } from '../../core/ui/cover';
import { toast } from '../../core/ui/messages';
import { link, onChange, send, type LinkMessage } from '../../tcnotes/link/connection';
import { focusOf, lastLine } from '../log';
import { openedPrompter, openPrompter } from '../overlay/overlay';
import type { StageCommand } from '../stage/stage';
import { PROMPTER_CHANNEL, type MessageFromWindow, type MessageToWindow } from '../window/channel';
import { readFarScreenState } from './far-screen';
import { REMOTE, openRemote, type Remote } from './remote';

export const linkedDeviceName = (): string => link.peer?.name || 'the linked device';

// ---- On the linked device ----

export function promptOnPeer(log: string): void {
  if (link.status !== 'connected') return toast('Link the devices first: 🔗 Link device.');
  send({ t: 'pr-open', log, from: lastLine.get(log) });
  openRemote(log, {
    kind: 'link',
    name: linkedDeviceName(),
    send: (cmd, arg) => void send({ t: 'pr-cmd', log, cmd, arg }),
    closeScreen: () => void send({ t: 'pr-close', log }),
  });
}

/** The remote of a log's prompter on the linked device, if it is open here. */
const linkRemote = (log: unknown): Remote | null =>
  REMOTE?.screen.kind === 'link' && REMOTE.logId === log ? REMOTE : null;

onChange(({ status }) => {
  if (status === 'connected') return;
  stopWaiting();
  if (REMOTE?.screen.kind === 'link')
    REMOTE.lost('The link to the other device was lost. Link them again to carry on.');
});

const TRY_EVERY_MS = 200;
const MOST_WAITS = 25;

/** Set while a prompter that the linked device has asked for waits for its script, or for this device's unlock. */
let awaited: { log: string; stop: () => void } | null = null;

function stopWaiting(): void {
  awaited?.stop();
  awaited = null;
}

function openFor(log: string, from: string | undefined, waits = 0): void {
  stopWaiting();
  if (hidesData()) {
    send({ t: 'pr-closed', log, why: 'locked' });
    awaited = { log, stop: uncovered.on(() => openFor(log, from)) };
    return;
  }
  const open = openedPrompter();
  // Until the new remote knows the current line, its Roll would start from the first one.
  if (open?.logId === log) return open.report();
  if (!waits) open?.close();
  openPrompter(log, { from, controls: false });
  if (openedPrompter()) return;
  if (waits === MOST_WAITS) return void send({ t: 'pr-closed', log, why: 'no script' });
  const timer = setTimeout(openFor, TRY_EVERY_MS, log, from, waits + 1);
  awaited = { log, stop: () => clearTimeout(timer) };
}

/** Says why the prompter on the linked device is gone, or doesn't open. */
function lossOn(name: string, why: unknown): string {
  if (why === 'locked') return `Waiting: ${name} is locked. Unlock it, and the prompter opens there.`;
  if (why === 'no script')
    return `${name} has no copy of this script yet. Open this log there, then try again.`;
  return `The prompter on ${name} was closed.`;
}

/** Handles the linked device's messages about the prompter. Their fields are unchecked. */
export function fromLink({ t, log, ...message }: LinkMessage): void {
  if (typeof log !== 'string') return;
  const open = openedPrompter();
  const shown = open?.logId === log ? open : null;
  switch (t) {
    case 'pr-open':
      openFor(log, typeof message.from === 'string' ? message.from : undefined);
      break;
    case 'pr-cmd':
      // The script must not run on behind the lock screen. The report says that this device is locked.
      if (hidesData()) shown?.report();
      else shown?.cmd(message.cmd as StageCommand, message.arg);
      break;
    case 'pr-close':
      if (awaited?.log === log) stopWaiting();
      shown?.close();
      break;
    case 'pr-state': {
      const state = readFarScreenState(message.s);
      if (state) linkRemote(log)?.state(state);
      break;
    }
    case 'pr-closed': {
      const remote = linkRemote(log);
      remote?.lost(lossOn(remote.screen.name, message.why));
    }
  }
}

// ---- In a window ----

/** How long the channel stays open, so that its last command arrives. */
const LINGER_MS = 300;

export function promptInWindow(logId: string): void {
  const page = window.open('prompter.html', 'zarn-prompter', 'popup=yes,width=1024,height=640');
  if (!page) return toast('The window was blocked. Allow pop-ups for Zarn, then try again.');
  void placeOnOtherScreen(page);

  const channel = new BroadcastChannel(PROMPTER_CHANNEL);
  const ended = new AbortController();
  const post = (message: MessageToWindow): void => channel.postMessage(message);
  let up = false;
  let loaded = false;
  /** Sends the stored script. Any tab could have asked for it, so a locked app sends it only once it is unlocked. */
  function show(): void {
    const log = byId('logs', logId);
    if (!up || !log?.script || hidesData()) return;
    const shown = { script: log.script, focus: focusOf(log) };
    post(loaded ? { t: 'update', ...shown } : { t: 'load', ...shown, from: lastLine.get(logId) });
    loaded = true;
  }
  ended.signal.addEventListener('abort', subscribe(show));
  ended.signal.addEventListener('abort', uncovered.on(show));

  const remote = openRemote(logId, {
    kind: 'window',
    name: 'the second screen',
    send: (cmd, arg) => post({ t: 'cmd', cmd, arg }),
    closeScreen() {
      post({ t: 'close' });
      page.close();
    },
    done() {
      // A newer remote may be loading its own script into the same window.
      ended.abort();
      setTimeout(() => channel.close(), LINGER_MS);
    },
  });
  const onMessage = ({ data }: MessageEvent<MessageFromWindow>): void => {
    if (data.t === 'ready') {
      up = true;
      loaded = false;
      if (hidesData()) post({ t: 'locked' });
      else show();
    } else if (data.t === 'state') remote.state(data.s);
    else if (data.t === 'key') {
      // The second screen's keys log takes and marks, which nobody may do while the app is locked.
      if (hidesData()) post({ t: 'locked' });
      else remote.key(data.key);
    } else if (data.t === 'closed') {
      up = false;
      remote.lost('The prompter window was closed.');
    }
  };
  channel.addEventListener('message', onMessage, { signal: ended.signal });
}

interface PlacedScreen {
  availLeft: number;
  availTop: number;
  availWidth: number;
  availHeight: number;
}
/** Only Chromium has `getScreenDetails`, and may ask for permission to use it. */
interface WithScreens {
  getScreenDetails?: () => Promise<{ screens: PlacedScreen[]; currentScreen: PlacedScreen }>;
}

/** Moves a window to another screen, if there is one. Otherwise the user can drag it there. */
async function placeOnOtherScreen(page: Window): Promise<void> {
  try {
    const details = await (window as WithScreens).getScreenDetails?.();
    const other = details?.screens.find(screen => screen !== details.currentScreen);
    if (!other) return;
    page.moveTo(other.availLeft, other.availTop);
    page.resizeTo(other.availWidth, other.availHeight);
  } catch {
    // The permission was refused, or the window is gone.
  }
}
