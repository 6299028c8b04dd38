/**
 * The prompter itself: the script moves up past a reading line. It knows nothing of logs and takes, because the same
 * stage runs over the app and in the prompter's own window.
 */
import { h } from '../../core/base/element';
import type { Script } from '../../core/store/model';
import { analyse, clock, type PrompterLine } from '../script-lines';
import { clampSize, clampWpm, COLS, P, save, setSetting, SIZES } from '../settings';
import { countdown } from './countdown';
import { lineAt, measure, NO_LAYOUT } from './layout';
import { lineElement } from './line-element';
import { readingLine } from './reading-line';
import { scrollByHand } from './scrolling';
import './stage.css';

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
  /** The end of the script is at the reading line, or its last word was heard. */
  end: boolean;
  /** The script follows a voice instead of the set speed. */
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
  /** The text was tapped. By default, a tap plays and pauses. */
  onTap?: () => void;
  /** A line was held or right-clicked. */
  onHold?: (line: string) => void;
  /** The reading line's menu was asked for, or the line was dragged while locked. */
  onLine?: (what: 'menu' | 'locked') => void;
}

interface Shown {
  script: Script | null | undefined;
  /** The one speaker whose lines are read, or an empty string. */
  focus: string;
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
  load(shown: Shown & { from?: string }): void;
  /** Takes over a changed script, and keeps the reader's place. */
  update(shown: Shown): void;
  /** Keeps the reader's place when the stage's size changes. Call it once the stage is in the page. */
  attach(): void;
  /** Shows or hides the recording badge. */
  setRec(on: boolean): void;
  lines(): PrompterLine[];
  /** The index of the current line, or -1. */
  current(): number;
  /** The first shown line from an index on that is read aloud, or -1. */
  sayFrom(index: number): number;
  firstSay(): number;
  destroy(): void;
}

/** The average width of a character, as a share of the font size. */
const CHARACTER = 0.52;
const SMALLEST_FONT = 14;
const BEAT_MS = 250;
/** The number of lines that are dimmed once they are read. No screen shows more, and each costs time in every frame. */
const DIMMED = 100;
/** The longest step of one frame in seconds, so that the text never jumps after the page has stalled. */
const LONGEST_STEP = 0.1;

const number = (value: unknown): number => Number(value) || 0;
const field = (value: unknown, name: string): unknown =>
  (value as Record<string, unknown> | null | undefined)?.[name];

export function makeStage(listeners: StageListeners = {}): Stage {
  let shown: Shown | null = null;
  /** What the lines were rendered for. */
  let renderKey = '';
  let lines: PrompterLine[] = [];
  let elements: HTMLElement[] = [];
  let layout = NO_LAYOUT;
  /** How far down the column the reading line is, in px. */
  let pos = 0;
  let markY = 0;
  let current = -1;
  let playing = false;
  let nextFrame = 0;
  let beat = 0;
  let follow = false;
  /** The word that was heard last: its line, and how far through the line it is. */
  let heard: { id: unknown; through: number } | null = null;
  let aimPos: number | null = null;
  let moves = 0;

  const [topPad, bottomPad] = [h('div', { class: 'pr-pad' }), h('div', { class: 'pr-pad' })];
  const column = h('div', { class: 'pr-col' });
  const track = h('div', { class: 'pr-track' }, topPad, column, bottomPad);
  const timeLeft = h('div', { class: 'pr-left', 'aria-hidden': true });
  const badge = h('div', { class: 'pr-rec', 'aria-hidden': true, hidden: true }, '● REC');
  const count = countdown(() => {
    showRunState();
    report();
  });
  const el = h('div', { class: 'pr-stage' });
  const marker = readingLine({
    onLine: listeners.onLine,
    height: () => el.clientHeight,
    atTop: () => !lines.length || pos <= (layout.tops[firstShown()] ?? 0) + 1,
    layOut,
    report,
  });
  const scrolling = scrollByHand({
    ...listeners,
    el,
    readingLine: marker.el,
    loaded: () => !!shown,
    position: () => pos,
    moveTo(position) {
      forgetAim();
      moveTo(position);
      showTimeLeft();
    },
    rowHeight: () => layout.row,
    report,
    toggle,
  });
  el.append(track, marker.el, count.el, timeLeft, badge);

  // ---- What is shown ----

  const within = (position: number): number => Math.min(layout.maxPos, Math.max(0, position));
  const atEnd = (): boolean => pos >= layout.maxPos;
  /** The row of the last word stops short of the end, because voice-follow brings it to the reading line. */
  const heardLastWord = (): boolean =>
    heard?.through === 1 && place(heard.id) === lines.findLastIndex(isSpoken);
  const isShown = (at: number): boolean => !!layout.heights[at];
  const firstShown = (): number => layout.heights.findIndex(Boolean);
  const pixelsPerSecond = (): number => (layout.pxWord * P.wpm) / 60;
  const secondsLeft = (): number => (layout.maxPos - pos) / pixelsPerSecond();
  const place = (id: unknown): number => lines.findIndex(line => line.id === id);
  const isSpoken = ({ role }: PrompterLine, at: number): boolean => /say|other/.test(role) && isShown(at);
  const sayFrom = (index: number): number =>
    lines.findIndex(({ role }, at) => at >= index && role === 'say' && isShown(at));

  const state = (): StageState => ({
    playing,
    counting: count.running(),
    line: lines[current]?.id,
    through: Math.min(1, readersPlace()?.through ?? 0),
    wpm: P.wpm,
    size: P.size,
    left: Math.round(secondsLeft()),
    end: atEnd() || heardLastWord(),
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

  function showRunState(): void {
    el.dataset.state = runState({ playing, counting: count.running() });
  }

  function showTimeLeft(): void {
    timeLeft.textContent = `${clock(secondsLeft())} left · ${P.wpm} wpm`;
  }

  function showLook(): void {
    el.classList.toggle('mirror', P.mirror);
    el.classList.toggle('flip', P.flip);
    marker.showLook();
  }

  // ---- Layout ----

  /** The line at the reading line, and how far through it. */
  const readersPlace = () => {
    const [top, height] = [layout.tops[current], layout.heights[current]];
    return top === undefined || !height
      ? null
      : { id: lines[current]?.id, through: Math.max(0, (pos - top) / height) };
  };

  /** Measures the text and puts the reader's place back at the reading line. */
  function layOut(to = readersPlace()): void {
    const [width, height] = [el.clientWidth, el.clientHeight];
    if (!width || !height || !shown) return;
    const share = COLS.find(([key]) => key === P.col)?.[2] ?? 0.8;
    const columnWidth = Math.round(width * share);
    const font = Math.max(
      SMALLEST_FONT,
      Math.round(columnWidth / ((SIZES[P.size] ?? SIZES[5] ?? 25) * CHARACTER)),
    );
    const row = font * P.spacing;
    const before = markY;
    markY = Math.round(height * P.mark);
    column.style.width = `${columnWidth}px`;
    column.style.setProperty('--font', `${font}px`);
    column.style.lineHeight = String(P.spacing);
    topPad.style.height = `${markY}px`;
    bottomPad.style.height = `${Math.max(0, height - markY)}px`;
    marker.place(markY, Math.round(row));
    if (!column.hasChildNodes()) column.append(...elements);
    layout = measure(lines, elements, row);
    aim();

    const at = to ? place(to.id) : -1;
    if (marker.keepsText()) pos += markY - before;
    else if (to && at >= 0) pos = (layout.tops[at] ?? 0) + to.through * (layout.heights[at] ?? 0);
    moveTo(pos);
    showTimeLeft();
    report();
  }

  const keyNow = (): string => {
    const { script, focus } = shown ?? {};
    return [script?.rev ?? script?.imported, script?.paras.length, focus, P.names, P.dirs].join('|');
  };

  /** Renders the lines again if the script or how it shows has changed. */
  function draw(to = readersPlace()): void {
    renderKey = keyNow();
    lines = analyse(shown?.script, shown?.focus);
    elements = lines.map(lineElement);
    // The lines are added once their size is set. Otherwise, reading the stage's size would lay out all of them too.
    column.replaceChildren();
    current = -1;
    layOut(to);
  }

  /** Moves the text, and finds the line that is now at the reading line. */
  function moveTo(position: number): void {
    pos = within(position);
    track.style.transform = `translate3d(0, ${-pos}px, 0)`;
    const at = lineAt(layout, pos);
    if (at === current) return;
    elements[current]?.classList.remove('now');
    elements[at]?.classList.add('now');
    for (let index = Math.max(0, Math.min(current, at) - DIMMED); index < Math.max(current, at); index++)
      elements[index]?.classList.toggle('past', index < at && index >= at - DIMMED);
    current = at;
    report();
  }

  // ---- Running ----

  function frame(now: number, before: number): void {
    const seconds = Math.min(LONGEST_STEP, (now - before) / 1000);
    if (!scrolling.active(now)) {
      const step = follow ? ((aimPos ?? pos) - pos) * Math.min(1, 3 * seconds) : pixelsPerSecond() * seconds;
      moveTo(pos + step);
    }
    // A listener may have paused it.
    if (!playing) return;
    if (!follow && atEnd()) pause();
    else nextFrame = requestAnimationFrame(next => frame(next, now));
  }

  function play(): void {
    if (playing) return;
    if (atEnd() || heardLastWord()) {
      forgetAim();
      moveTo(0);
    }
    playing = true;
    beat = window.setInterval(() => {
      showTimeLeft();
      report();
    }, BEAT_MS);
    nextFrame = requestAnimationFrame(now => frame(now, now));
    showRunState();
    report();
  }

  function pause(): void {
    count.stop();
    if (!playing) return;
    playing = false;
    cancelAnimationFrame(nextFrame);
    clearInterval(beat);
    showRunState();
    showTimeLeft();
    report();
  }

  function start(): void {
    const first = sayFrom(0);
    const atTop = first >= 0 && current <= first && pos <= (layout.tops[first] ?? 0) + 1;
    if (!playing && atTop) count.start(P.count, play);
    else play();
  }

  function toggle(): void {
    if (playing || count.running()) pause();
    else start();
  }

  // ---- Commands ----

  function goTo(at: number): void {
    const top = layout.tops[at];
    if (top === undefined) return;
    forgetAim();
    moveTo(top);
    showTimeLeft();
    report();
  }

  /** Moves by one line that somebody speaks or, after the last of them, by one line of any kind. */
  function step(direction: 1 | -1): void {
    const spoken = (at: number): boolean => !!lines[at] && isSpoken(lines[at], at);
    if (direction < 0 && spoken(current) && pos > (layout.tops[current] ?? 0) + 2) return goTo(current);
    for (const fits of [spoken, isShown])
      for (let at = current + direction; at >= 0 && at < lines.length; at += direction)
        if (fits(at)) return goTo(at);
  }

  /** After the user has moved the text, it must not return to the word that was heard before. */
  function forgetAim(): void {
    heard = aimPos = null;
    moves++;
  }

  /** Aims at the row of the word that was heard last, but never above its line. */
  function aim(): void {
    const at = heard ? place(heard.id) : -1;
    const [top, height] = [layout.tops[at], layout.heights[at] ?? 0];
    if (heard && top !== undefined) aimPos = within(Math.max(top, top + heard.through * height - layout.row));
  }

  const commands: Record<StageCommand, (argument: unknown) => void> = {
    toggle,
    play,
    pause,
    start,
    go(argument) {
      goTo(place(field(argument, 'from')));
      count.start(P.count, play);
    },
    step: argument => step(number(argument) < 0 ? -1 : 1),
    goto: argument => goTo(place(argument)),
    home: () => goTo(0),
    end() {
      forgetAim();
      moveTo(layout.maxPos);
      showTimeLeft();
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
      forgetAim();
      report();
    },
    aim(argument) {
      const id = field(argument, 'id');
      if (place(id) < 0) return;
      heard = { id, through: Math.min(1, Math.max(0, number(field(argument, 'frac')))) };
      aim();
    },
  };

  function refresh(): void {
    showLook();
    if (!shown) return;
    if (keyNow() === renderKey) layOut();
    else draw();
  }

  const resized = new ResizeObserver(() => layOut());

  return {
    el,
    cmd(name, argument) {
      if (Object.hasOwn(commands, name)) commands[name](argument);
    },
    state,
    refresh,
    load({ script, focus, from }) {
      shown = { script, focus };
      showLook();
      showRunState();
      draw({ id: from ?? script?.paras[0]?.id, through: 0 });
    },
    update(next) {
      shown = next;
      if (keyNow() !== renderKey) draw();
    },
    attach() {
      resized.observe(el);
      void document.fonts.ready.then(() => el.isConnected && layOut());
    },
    setRec: on => void (badge.hidden = !on),
    lines: () => lines,
    current: () => current,
    sayFrom,
    firstSay: () => sayFrom(0),
    destroy() {
      pause();
      scrolling.stop();
      resized.disconnect();
    },
  };
}
