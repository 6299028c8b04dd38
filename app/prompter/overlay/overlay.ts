/** The teleprompter over the app's page: the stage with its buttons, its settings and the takes of a log. */
import { h } from '../../core/base/element';
import { count, dotted } from '../../core/base/text';
import { byId, subscribe } from '../../core/store/database';
import type { TimecodeLog } from '../../core/store/model';
import { settleApp } from '../../core/ui/cover';
import '../../core/ui/hooks';
import { rememberFocus, sheetOpen } from '../../core/ui/sheet';
import { wakeLock } from '../../core/ui/wake-lock';
import { onChange, send } from '../../tcnotes/link/connection';
import { importScript } from '../../tcnotes/script/open';
import { nowTc } from '../../tcnotes/logs';
import { openTake } from '../../tcnotes/takes';
import { actions } from '../actions';
import { giveBackFocus, giveBackFocusAfterClicks, keyFor, trapTab } from '../focus';
import { promptKey, wouldReload } from '../keys';
import { focusOf, lastLine } from '../log';
import { settingsPanel } from '../panel/settings-panel';
import { quote } from '../script-lines';
import { P, setSetting } from '../settings';
import { makeStage, runState, type Stage, type StageState } from '../stage/stage';
import { stepAway } from '../step-away';
import { endOwnTake } from '../takes';
import { askVoice, earFor, voiceAgreed, voiceOn, voiceSupported } from '../voice/voice';
import { bars } from './bars';
import { drawer } from './drawer';
import { fillScreen } from './full-screen';
import { lineMenu, readingLineMenu } from './menus';
import './overlay.css';

interface OpenPrompter {
  logId: string;
  /** Runs a stage command. Takes and marks aren't stage commands. */
  cmd: Stage['cmd'];
  /** Tells the linked device how the stage stands. */
  report: () => void;
  close: () => void;
}

/** At most one prompter is open. */
let opened: OpenPrompter | null = null;

export const openedPrompter = (): OpenPrompter | null => opened;
export const prompterOpen = (): boolean => !!opened;
export const closePrompter = (): void => opened?.close();

const TIMECODE_MS = 250;
const HINT_MS = 2600;
/** How long the speed buttons stay clearly visible after a press. */
const CORNER_MS = 1500;

const HOW_TO_START = 'Tap the text or ▶ to start · hold a line to start from it, mark it or edit it';
const PANEL_HINT =
  'Each change shows on the script behind. ▶ Play or ● Roll puts these away; ⚙ brings them back.';

const hasLines = (log: TimecodeLog | undefined): log is TimecodeLog => !!log?.script?.paras.length;

/**
 * Opens the prompter on a log. Does nothing if one is open, or if the log has no script.
 * @param options.from the script line to start at. By default, the one that it was last on.
 * @param options.controls whether the settings are out at first
 */
export function openPrompter(
  logId: string,
  { from = lastLine.get(logId), controls = true }: { from?: string; controls?: boolean } = {},
): void {
  const first = byId('logs', logId);
  if (opened || !hasLines(first)) return;
  const restoreFocus = rememberFocus();
  const storedLog = (): TimecodeLog | undefined => byId('logs', logId);
  let last: StageState | undefined;
  let imported = first.script?.imported;
  let hintTimer = 0;
  let cornerTimer = 0;

  // ---- Parts ----

  const stage = makeStage({
    onState,
    onHold: showLineMenu,
    onLine: what =>
      what === 'menu'
        ? showReadingLineMenu()
        : tell('The reading line is locked: tap its arrow to unlock it'),
  });
  const ear = earFor(
    stage.lines,
    (id, frac) => stage.cmd('aim', { id, frac }),
    sentence => {
      setSetting('voice', false);
      stage.cmd('follow', false);
      drawHud();
      tell(sentence);
    },
  );
  const goto = (line: string): void => {
    stage.cmd('goto', line);
    lastLine.set(logId, line);
  };
  const panel = settingsPanel(
    logId,
    () => {
      stage.refresh();
      drawHud();
    },
    {
      goto,
      replace: () => void importScript(storedLog() ?? null, null, { view: 'prompter' }),
      hint: PANEL_HINT,
    },
  );
  const { act, rating } = actions({
    logId,
    lines: stage.lines,
    current: stage.current,
    atEnd: () => stage.state().end,
    drive: stage.cmd,
    draw: drawHud,
    onMark: text => tell(`Marked: “${quote(text)}”`),
    setVoice,
    close,
  });
  const help = window.huvoHelp;
  const { top, bottom, corner, settingsButton, ...bar } = bars({
    act,
    toggleControls: () => controlsDrawer.show(!controlsDrawer.isOpen()),
    help:
      help &&
      (() => {
        stage.cmd('pause');
        help();
      }),
    voice: voiceSupported(),
    labels: {
      close: 'Close the prompter',
      help: 'Tutorial for the prompter',
      settings: 'Prompter controls',
      settingsTip: 'Controls',
      voice: 'Voice-follow',
    },
  });
  const hint = h('p', { class: 'pr-hint', role: 'status' });
  const root = h('div', {
    class: 'prompter',
    role: 'dialog',
    'aria-modal': true,
    'aria-label': 'Teleprompter',
    tabIndex: -1,
    'data-state': 'paused',
  });
  const buttons = stepAway(root, corner);
  const controlsDrawer = drawer({
    root,
    stage: stage.el,
    top,
    bottom,
    toggle: settingsButton,
    panel,
    onOpen() {
      stage.cmd('pause');
      buttons.show();
    },
  });
  root.append(stage.el, controlsDrawer.el, top, bottom, corner, rating, hint);

  // ---- Showing ----

  function tell(sentence: string): void {
    hint.textContent = sentence;
    hint.classList.add('shown');
    clearTimeout(hintTimer);
    hintTimer = window.setTimeout(() => hint.classList.remove('shown'), HINT_MS);
  }

  function drawHud(): void {
    const log = storedLog();
    if (!log) return;
    const take = openTake(logId);
    const takes = log.take ?? 0;
    stage.setRec(!!take);
    bar.paint({
      ...stage.state(),
      title: log.script?.name || log.title || '',
      about: dotted(
        take ? `take ${take.number} rolling` : takes > 0 && count(takes, 'take'),
        ear.listening() && 'listening',
      ),
      take,
      voice: P.voice,
    });
  }

  function showTimecode(): void {
    const log = storedLog();
    bar.showTimecode((log && nowTc(log)) ?? 'no timecode');
  }

  function onState(state: StageState): void {
    const before = last;
    last = state;
    ear.check(state);
    if (state.playing || state.counting) controlsDrawer.show(false);
    else if (controlsDrawer.isOpen()) {
      if (state.wpm !== before?.wpm || state.size !== before.size) panel.redraw();
      controlsDrawer.fitStage();
    }
    root.dataset.state = runState(state);
    buttons.follow(state);
    if (before?.playing && !state.playing && state.end) tell('The end of the script');
    if (state.line) lastLine.set(logId, state.line);
    drawHud();
    tellRemote(state);
  }

  const tellRemote = (state: StageState): void =>
    void send({ t: 'pr-state', log: logId, s: { ...state, prefs: P } });

  // ---- Actions ----

  function setVoice(on: boolean): void {
    if (on && !voiceAgreed()) {
      stage.cmd('pause');
      return askVoice(() => setVoice(true));
    }
    setSetting('voice', on);
    stage.cmd('follow', on);
    giveBackFocus(root);
    tell(
      on
        ? '🎙 Voice-follow: the script follows the talent as they read'
        : 'Voice-follow off: the script runs at its speed',
    );
  }

  function showReadingLineMenu(): void {
    stage.cmd('pause');
    readingLineMenu(() => {
      stage.refresh();
      if (controlsDrawer.isOpen()) panel.redraw();
    });
  }

  function showLineMenu(id: string): void {
    stage.cmd('pause');
    const line = stage.lines().find(one => one.id === id);
    if (!line) return;
    lineMenu(logId, line, () => {
      stage.cmd('goto', id);
      tell('The next take starts here');
    });
  }

  // ---- Listening ----

  function onKey(event: KeyboardEvent): void {
    if (!keyFor(event, root)) return;
    if (event.key === 'Tab') {
      buttons.show();
      return trapTab(event, root);
    }
    const putAway = event.key === 'Escape' && controlsDrawer.isOpen();
    if (putAway) controlsDrawer.show(false);
    if (!putAway && !promptKey(event, act) && !wouldReload(event)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }

  function onStore(): void {
    const log = storedLog();
    if (!hasLines(log)) return close();
    const { script } = log;
    stage.update({ script, focus: focusOf(log) });
    // An edited line keeps its import's time.
    if (script?.imported !== imported) {
      imported = script?.imported;
      stage.cmd('home');
      panel.redraw();
      tell(`Script loaded: ${script?.name || 'the script'}`);
    }
    drawHud();
  }

  function onVisibility(): void {
    if (document.hidden) stage.cmd('pause');
    else void holdScreen(true);
  }

  /** Without a linked device that listens, the script follows the voice only if this device does. */
  function followOwnVoice(): void {
    if (stage.state().follow !== voiceOn()) stage.cmd('follow', voiceOn());
  }

  const ended = new AbortController();
  const { signal } = ended;
  /** Adds what has to stop when the prompter closes, even if it could not open completely. */
  const onClose = (stop: () => void): void => signal.addEventListener('abort', stop);
  const holdScreen = wakeLock();

  function close(): void {
    if (!root.isConnected) return;
    stage.cmd('pause');
    endOwnTake(logId);
    send({ t: 'pr-closed', log: logId });
    ended.abort();
    for (const timer of [hintTimer, cornerTimer]) clearTimeout(timer);
    buttons.stop();
    controlsDrawer.stop();
    ear.stop();
    stage.destroy();
    void holdScreen(false);
    root.remove();
    opened = null;
    settleApp();
    restoreFocus();
  }

  // ---- Opening ----

  window.huvoMenu?.close();
  window.huvoSearch?.close();
  document.body.append(root);
  opened = { logId, cmd: stage.cmd, report: () => tellRemote(stage.state()), close };
  settleApp();
  addEventListener('keydown', onKey, { capture: true, signal });
  document.addEventListener('visibilitychange', onVisibility, { signal });
  giveBackFocusAfterClicks(root);
  corner.addEventListener('click', () => {
    corner.classList.add('used');
    clearTimeout(cornerTimer);
    cornerTimer = window.setTimeout(() => corner.classList.remove('used'), CORNER_MS);
  });
  onClose(fillScreen());
  void holdScreen(true);
  try {
    stage.load({ script: first.script, focus: focusOf(first), from });
  } catch (failure) {
    close();
    throw failure;
  }
  stage.attach();
  followOwnVoice();
  onClose(subscribe(onStore));
  onClose(onChange(({ status }) => status !== 'connected' && followOwnVoice()));
  const ticking = setInterval(showTimecode, TIMECODE_MS);
  onClose(() => clearInterval(ticking));
  showTimecode();
  drawHud();
  // A linked device may have opened it behind a sheet in which the user is typing.
  if (!sheetOpen()) root.focus({ preventScroll: true });
  if (controls) controlsDrawer.show(true);
  else tell(HOW_TO_START);
}
