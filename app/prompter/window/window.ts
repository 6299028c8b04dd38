/**
 * The prompter's own window, for the monitor in a rig. It shows only the script that the app sends it, and never reads
 * the database, so it needs no lock.
 */
import { h } from '../../core/base/element';
import { ERASING, LOCK } from '../../core/keys';
import { button } from '../../core/ui/components';
import { guardKeys } from '../../core/ui/key-guard';
import { wakeLock } from '../../core/ui/wake-lock';
import { hasModifier, isKeyForApp, mayRepeatWhileHeld, stageCommandOfKey, wouldReloadPage } from '../keys';
import { P } from '../settings';
import { makeStage, runState, type StageState } from '../stage/stage';
import { hideWhileRunning } from '../auto-hide';
import { hintBox } from '../hint';
import { PROMPTER_CHANNEL, type MessageFromWindow, type MessageToWindow } from './channel';
import './window.css';

const WAITING =
  'This is the prompter’s window. Open it from Zarn on this computer: TC Notes → a log → Prompter → 🖥 Second screen.';
const LOCKED = 'Zarn is locked. Unlock it, and the script shows here.';
const KEY_LOCKED = 'Zarn is locked: unlock it to log takes and marks';

const channel = new BroadcastChannel(PROMPTER_CHANNEL);
const send = (message: MessageFromWindow): void => channel.postMessage(message);
const holdScreen = wakeLock();
let loaded = false;

const stage = makeStage({ onState });
const fillButton = button(
  '⛶ Fill this screen',
  () => {
    // A refusal leaves the button where it is.
    document.documentElement.requestFullscreen().catch(() => {});
  },
  'pr-fill',
);
const { el: hintEl, tell } = hintBox();
const waiting = h('p', { class: 'pr-waiting' }, WAITING);
const root = h(
  'main',
  { class: 'prompter pr-window', 'aria-label': 'Teleprompter', 'data-state': 'paused' },
  stage.el,
  fillButton,
  waiting,
  hintEl,
);
const pointer = hideWhileRunning(root);

function onState(state: StageState): void {
  root.dataset.state = runState(state);
  showFillButton();
  pointer.follow(state);
  void holdScreen(state.playing || state.counting);
  send({ t: 'state', s: { ...state, prefs: { ...P } } });
}

function showFillButton(): void {
  fillButton.hidden =
    !document.fullscreenEnabled || !!document.fullscreenElement || root.dataset.state === 'running';
}

function onMessage({ data }: MessageEvent<MessageToWindow>): void {
  if (data.t === 'close') window.close();
  else if (data.t === 'load') {
    waiting.hidden = true;
    loaded = true;
    stage.load(data);
  } else if (data.t === 'locked') {
    if (loaded) tell(KEY_LOCKED);
    else waiting.textContent = LOCKED;
  } else if (loaded && data.t === 'update') stage.update(data);
  else if (loaded && data.t === 'cmd') stage.cmd(data.cmd, data.arg);
}

function onKey(event: KeyboardEvent): void {
  if (!loaded || hasModifier(event)) return;
  // A button that was reached with Tab keeps its own keys. After a click, a clicker's Space still plays.
  if (/^( |Enter)$/.test(event.key) && document.activeElement?.matches('button:focus-visible')) return;
  const command = stageCommandOfKey(event);
  const forApp = isKeyForApp(event);
  if (!command && !forApp && !wouldReloadPage(event)) return;
  event.preventDefault();
  if (event.repeat && !(command && mayRepeatWhileHeld(command[0]))) return;
  if (command) stage.cmd(...command);
  else if (forApp) send({ t: 'key', key: event.key });
}

/** An erase of the device must not leave the script on the second screen. */
function onStorage({ key, newValue }: StorageEvent): void {
  const erased = key === null || (key === ERASING && newValue) || (key === LOCK && newValue === null);
  if (!erased) return;
  window.close();
  // The browser closes only windows that a script has opened.
  location.reload();
}

document.body.append(root);
stage.attach();
channel.addEventListener('message', onMessage);
send({ t: 'ready' });
addEventListener('pagehide', () => send({ t: 'closed' }));
guardKeys();
addEventListener('keydown', onKey);
addEventListener('storage', onStorage);
document.addEventListener('fullscreenchange', showFillButton);
showFillButton();
