/** The remote of a prompter that shows on another screen. Takes and marks are made here, on this device's log. */
import { h, setTextIfChanged } from '../../core/base/element';
import { joinWithDots } from '../../core/base/text';
import { byId, subscribe } from '../../core/store/database';
import { hidesData, settleApp } from '../../core/ui/cover';
import '../../core/ui/hooks';
import { rememberFocus } from '../../core/ui/sheet';
import { openTake } from '../../tcnotes/takes';
import { prompterActions } from '../actions';
import { prompterBars } from '../bars';
import { giveBackFocus, giveBackFocusAfterClicks, handlePrompterKeys } from '../focus';
import { promptKey } from '../keys';
import { focusOf, showRunningTimecode, lastLine } from '../log';
import { clock } from '../script-lines';
import { P } from '../settings';
import { endOwnTake } from '../takes';
import { voiceSwitch } from '../voice/switch';
import { isVoiceFollowOn, voiceSupported } from '../voice/voice';
import type { FarScreen, FarScreenState } from './far-screen';
import { farSettingsSheet } from './far-settings-sheet';
import { remoteLineList } from './line-list';
import './remote.css';

export interface Remote {
  readonly logId: string;
  readonly screen: FarScreen;
  /** Shows what the far screen reports. */
  state(state: FarScreenState): void;
  /** Acts on a key that was pressed on the far screen. */
  key(key: string): void;
  /** Says why the far screen is gone. */
  lost(sentence: string): void;
  /** @param keep whether the far screen stays open */
  close(keep?: boolean): void;
}

/** The open remote. There is at most one. */
export let REMOTE: Remote | null = null;

/** What the buttons show until the far screen has reported its state. */
const UNKNOWN = {
  playing: false,
  counting: false,
  follow: false,
  end: false,
  line: undefined,
  through: 0,
  left: 0,
  moves: 0,
};

export function openRemote(logId: string, screen: FarScreen): Remote {
  REMOTE?.close(true);
  const { name } = screen;
  const restoreFocus = rememberFocus();
  let far: FarScreenState | null = null;

  // ---- Parts ----

  const settings = farSettingsSheet(logId, screen, draw);
  const list = remoteLineList(line => screen.send('goto', line));
  const { act, rating } = prompterActions({
    logId,
    lines: list.lines,
    current: () => list.lines().findIndex(({ id }) => id === far?.line),
    atEnd: () => !!far?.end,
    drive: screen.send,
    draw,
    setVoice: on => voice.turn(on),
    close: () => close(),
  });
  const help = window.huvoHelp;
  const { top, bottom, ...bar } = prompterBars({
    act,
    toggleControls: settings.open,
    help: help && (() => help()),
    voice: voiceSupported(),
    labels: {
      close: 'Close the remote',
      help: 'Tutorial for the remote',
      settings: `Settings of the prompter on ${name}`,
      settingsTip: 'Its settings',
      voice: 'Voice-follow, listening on this device',
    },
  });
  bottom.classList.add('pr-rpad');
  const status = h('span', null, `Waiting for the prompter on ${name}…`);
  // Hidden from screen readers, which would read out every second.
  const timeLeft = h('span', { 'aria-hidden': true });
  const root = h(
    'div',
    {
      class: 'prompter pr-remote',
      role: 'dialog',
      'aria-modal': true,
      'aria-label': 'Prompter remote',
      tabIndex: -1,
    },
    top,
    h('p', { class: 'pr-rstatus', role: 'status' }, status, timeLeft),
    bottom,
    list.el,
    rating,
  );
  const voice = voiceSwitch({
    lines: list.lines,
    drive: screen.send,
    onSwitch() {
      if (far) voice.check(far);
      draw();
      giveBackFocus(root);
    },
    onFailure(sentence) {
      draw();
      setTextIfChanged(status, sentence);
      setTextIfChanged(timeLeft, '');
    },
  });

  // ---- Showing ----

  function draw(): void {
    const log = byId('logs', logId);
    if (!log) return close();
    const take = openTake(logId);
    bar.paint({
      ...(far ?? { ...UNKNOWN, wpm: P.wpm, size: P.size }),
      title: 'Remote',
      about: name,
      take,
      voice: P.voice,
    });
    if (far) {
      const running = far.counting ? 'counting down' : far.playing ? 'running' : 'paused';
      setTextIfChanged(
        status,
        joinWithDots(take && `● REC take ${take.number}`, running, voice.listening() && '🎙 listening here'),
      );
    }
    setTextIfChanged(timeLeft, far ? ` · ${clock(far.left)} left` : '');
    list.update(log.script, focusOf(log), settings.directions());
    list.light(far?.line, !!far?.playing);
  }

  // ---- Opening and closing ----

  const ended = new AbortController();
  const { signal } = ended;
  const onClose = (stop: () => void): void => signal.addEventListener('abort', stop);

  function close(keep = false): void {
    if (!root.isConnected) return;
    root.remove();
    ended.abort();
    voice.stop();
    settings.close();
    REMOTE = null;
    if (!keep) {
      endOwnTake(logId);
      screen.closeScreen();
    }
    screen.done?.();
    settleApp();
    restoreFocus();
  }

  const remote: Remote = {
    logId,
    screen,
    state(state) {
      far = state;
      settings.update(state.prefs);
      if (state.line) lastLine.set(logId, state.line);
      // A locked app doesn't listen, so the script then runs at its speed.
      const listens = !hidesData();
      if (isVoiceFollowOn() && state.follow !== listens) screen.send('follow', listens);
      voice.check(state);
      draw();
    },
    key: key => void promptKey(new KeyboardEvent('keydown', { key }), act),
    lost(sentence) {
      voice.stop();
      far = null;
      settings.update({});
      setTextIfChanged(status, sentence);
      draw();
    },
    close,
  };

  window.huvoMenu?.close();
  window.huvoSearch?.close();
  document.body.append(root);
  REMOTE = remote;
  settleApp();
  handlePrompterKeys({ root, act, signal });
  // The script follows the voice that this page hears. When the page closes, the script has to run at its speed.
  addEventListener('pagehide', () => voice.listening() && screen.send('follow', false), { signal });
  giveBackFocusAfterClicks(root);
  onClose(subscribe(draw));
  onClose(showRunningTimecode(logId, bar.showTimecode));
  draw();
  root.focus({ preventScroll: true });
  return remote;
}
