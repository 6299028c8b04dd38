/**
 * The prompter itself: the script moves up past a reading line. It knows nothing of logs and takes, because the same
 * stage runs over the app and in the prompter's own window.
 */
import { h, setTextIfChanged } from '../../core/base/element';
import { clock, type PrompterLine } from '../script-lines';
import { clampSize, clampWpm, P, save, setSetting } from '../settings';
import { scriptColumn, type ShownScript } from './column';
import { readingLine } from './reading-line';
import { scrollByHand } from './scrolling';
import './stage.css';
import { playback } from './playback';
import { voiceTarget } from './voice-target';

export interface StageState {
  playing: boolean;
  counting: boolean;
  /** The id of the line at the reading line. */
  line: string | undefined;
  /** How far through that line the reading line is, from 0 to 1. */
  through: number;
  wpm: number;
  size: number;
  /** The seconds to the end at the set speed. */
  left: number;
  /** Whether the end of the script is at the reading line, or its last word was heard. */
  end: boolean;
  /** Whether the script follows a voice instead of the set speed. */
  follow: boolean;
  /** How often the user has moved the text. Voice-follow then goes on from the new place. */
  moves: number;
}

/** The value of `data-state`, by which stylesheets and walkthroughs tell whether the prompter runs. */
export const runState = ({
  playing,
  counting,
}: Pick<StageState, 'playing' | 'counting'>): 'count' | 'running' | 'paused' =>
  counting ? 'count' : playing ? 'running' : 'paused';

export interface StageListeners {
  /** Called on every change, and four times a second while running. */
  onState?: (state: StageState) => void;
  /** A line was held or right-clicked. */
  onHold?: (line: string) => void;
  /** The reading line's menu was asked for, or the line was dragged while locked. */
  onLine?: (what: 'menu' | 'locked') => void;
}

export type StageCommand =
  | 'toggle'
  | 'play'
  | 'pause'
  | 'start'
  | 'go'
  | 'step'
  | 'goto'
  | 'home'
  | 'end'
  | 'wpm'
  | 'size'
  | 'set'
  | 'follow'
  | 'aim';

export interface Stage {
  el: HTMLElement;
  /** Runs a command. Commands also arrive from other devices, so unknown ones are ignored. */
  cmd(name: StageCommand, argument?: unknown): void;
  state(): StageState;
  /** Applies changed settings, and keeps the reader's place. */
  refresh(): void;
  /** Shows a script from a line, by default the first. The stage must be in the page. */
  load(shown: ShownScript & { from?: string }): void;
  /** Takes over a changed script, and keeps the reader's place. */
  update(shown: ShownScript): void;
  /** Keeps the reader's place when the stage's size changes. Call it once the stage is in the page. */
  attach(): void;
  /** Shows or hides the recording badge. */
  setRec(on: boolean): void;
  lines(): PrompterLine[];
  /** The index of the current line, or -1. */
  current(): number;
  destroy(): void;
}

const number = (value: unknown): number => Number(value) || 0;
const field = (value: unknown, name: string): unknown =>
  (value as Record<string, unknown> | null | undefined)?.[name];

export function makeStage(listeners: StageListeners = {}): Stage {
  let follow = false;
  let moves = 0;
  const column = scriptColumn();
  const voice = voiceTarget(column);
  const run = playback({
    onFrame: moveOn,
    onBeat() {
      showTimeLeft();
      report();
    },
    onChange() {
      el.dataset.state = runState(run.state());
      showTimeLeft();
      report();
    },
    onPlay: () => wasReadToEnd() && moveByHand(0),
    atStart() {
      const first = column.firstSay();
      const top = column.layout.tops[first] ?? 0;
      return first >= 0 && column.current <= first && column.position <= top + 1;
    },
  });
  const timeLeft = h('div', { class: 'pr-left', 'aria-hidden': true });
  const badge = h('div', { class: 'pr-rec', 'aria-hidden': true, hidden: true }, '● REC');
  const el = h('div', { class: 'pr-stage' });
  const marker = readingLine({
    onLine: listeners.onLine,
    height: () => el.clientHeight,
    atTop: column.isAtTop,
    layOut,
    report,
  });
  const scrolling = scrollByHand({
    ...listeners,
    el,
    readingLine: marker.el,
    loaded: column.isLoaded,
    position: () => column.position,
    moveTo: moveByHand,
    rowHeight: () => column.layout.row,
    report,
    toggle: run.toggle,
  });
  el.append(column.el, marker.el, run.el, timeLeft, badge);

  // ---- Reporting the state ----

  const pixelsPerSecond = (): number => (column.layout.pxWord * P.wpm) / 60;
  const secondsLeft = (): number => (column.layout.maxPos - column.position) / pixelsPerSecond();
  const wasReadToEnd = (): boolean => column.isAtEnd() || voice.heardAll();

  const state = (): StageState => ({
    ...run.state(),
    line: column.lines[column.current]?.id,
    through: Math.min(1, column.readersPlace()?.through ?? 0),
    wpm: P.wpm,
    size: P.size,
    left: Math.round(secondsLeft()),
    end: wasReadToEnd(),
    follow,
    moves,
  });

  function report(): void {
    try {
      listeners.onState?.(state());
    } catch (failure) {
      // A listener that throws must not stop the text.
      reportError(failure);
    }
  }

  function showTimeLeft(): void {
    setTextIfChanged(timeLeft, `${clock(secondsLeft())} left · ${P.wpm} wpm`);
  }

  function showLook(): void {
    el.classList.toggle('mirror', P.mirror);
    el.classList.toggle('flip', P.flip);
    marker.showLook();
  }

  // ---- Layout ----

  /** Measures the text and puts the reader's place back at the reading line. */
  function layOut(to = column.readersPlace()): void {
    const { clientWidth, clientHeight } = el;
    if (!clientWidth || !clientHeight || !column.isLoaded()) return;
    const before = column.markY;
    column.fit(clientWidth, clientHeight);
    marker.place(column.markY, Math.round(column.layout.row));
    voice.update();
    if (marker.keepsText()) moveTo(column.position + column.markY - before);
    else moveTo((to && column.positionOf(to)) ?? column.position);
    showTimeLeft();
    report();
  }

  function draw(to = column.readersPlace()): void {
    column.render();
    layOut(to);
  }

  function refresh(): void {
    showLook();
    if (!column.isLoaded()) return;
    if (column.isStale()) draw();
    else layOut();
  }

  // ---- Moving ----

  function moveTo(position: number): void {
    if (column.moveTo(position)) report();
  }

  /** After the user has moved the text, it must not return to the word that was heard before. */
  function forgetVoice(): void {
    voice.forget();
    moves++;
  }

  function moveByHand(position: number): void {
    forgetVoice();
    moveTo(position);
    showTimeLeft();
  }

  function goTo(at: number): void {
    const top = column.layout.tops[at];
    if (top === undefined) return;
    moveByHand(top);
    report();
  }

  function moveOn(seconds: number, now: number): void {
    const { position } = column;
    if (!scrolling.active(now)) {
      const step = follow
        ? ((voice.position() ?? position) - position) * Math.min(1, 3 * seconds)
        : pixelsPerSecond() * seconds;
      moveTo(position + step);
    }
    // A listener may have paused it.
    if (run.state().playing && !follow && column.isAtEnd()) run.pause();
  }

  // ---- Commands ----

  const commands: Record<StageCommand, (argument: unknown) => void> = {
    toggle: run.toggle,
    play: run.play,
    pause: run.pause,
    start: run.start,
    go(argument) {
      goTo(column.indexOf(field(argument, 'from')));
      run.countDown();
    },
    step: argument => goTo(column.lineAfterStep(number(argument) < 0 ? -1 : 1)),
    goto: argument => goTo(column.indexOf(argument)),
    home: () => goTo(0),
    end() {
      moveByHand(column.layout.maxPos);
      report();
    },
    wpm(argument) {
      P.wpm = clampWpm(P.wpm + number(argument));
      save('wpm');
      showTimeLeft();
      report();
    },
    size(argument) {
      const size = clampSize(P.size + number(argument));
      if (size !== P.size) {
        P.size = size;
        save('size');
        layOut();
      }
      report();
    },
    set(argument) {
      if (setSetting(String(field(argument, 'key')), field(argument, 'value'))) refresh();
      report();
    },
    follow(argument) {
      follow = !!argument;
      forgetVoice();
      report();
    },
    aim(argument) {
      const id = field(argument, 'id');
      if (column.indexOf(id) < 0) return;
      voice.setPlace({ id, through: Math.min(1, Math.max(0, number(field(argument, 'frac')))) });
    },
  };

  const resized = new ResizeObserver(() => layOut());

  return {
    el,
    cmd(name, argument) {
      if (Object.hasOwn(commands, name)) commands[name](argument);
    },
    state,
    refresh,
    load({ script, focus, from }) {
      column.use({ script, focus });
      showLook();
      el.dataset.state = runState(run.state());
      draw({ id: from ?? script?.paras[0]?.id, through: 0 });
    },
    update(next) {
      column.use(next);
      if (column.isStale()) draw();
    },
    attach() {
      resized.observe(el);
      void document.fonts.ready.then(() => el.isConnected && layOut());
    },
    setRec: on => void (badge.hidden = !on),
    lines: () => column.lines,
    current: () => column.current,
    destroy() {
      run.pause();
      scrolling.stop();
      resized.disconnect();
    },
  };
}
