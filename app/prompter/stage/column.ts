/** The column of text on the stage: the script's lines, where each of them stands, and which one is being read. */
import { h } from '../../core/base/element';
import type { Script } from '../../core/store/model';
import { analyse, type PrompterLine } from '../script-lines';
import { COLS, P, SIZES } from '../settings';
import { lineAtPosition, measureLines, EMPTY_LAYOUT, type ColumnLayout } from './layout';
import { lineElement } from './line-element';

export interface ShownScript {
  script: Script | null | undefined;
  /** The one speaker whose lines are read, or an empty string. */
  focus: string;
}

/** A point in the script: a line's id, and how far through the line it is, from 0 to 1. */
export interface ScriptPlace {
  id: unknown;
  through: number;
}

export interface ScriptColumn {
  readonly el: HTMLElement;
  readonly lines: PrompterLine[];
  readonly layout: ColumnLayout;
  /** How far down the column the reading line is, in px. */
  readonly position: number;
  /** The index of the line at the reading line, or -1. */
  readonly current: number;
  /** How far down the stage the reading line is, in px. */
  readonly markY: number;
  isLoaded(): boolean;
  /** Sets the script that `render` renders. */
  use(shown: ShownScript): void;
  /** Whether the script, or how it shows, has changed since it was rendered. */
  isStale(): boolean;
  /** Renders the lines. They are added to the page by `fit`. */
  render(): void;
  /** Sets the size of the text for a stage of this size, and measures the lines. */
  fit(stageWidth: number, stageHeight: number): void;
  /** Moves the text, within the script. Returns whether another line is now at the reading line. */
  moveTo(position: number): boolean;
  /** The place at the reading line. */
  readersPlace(): ScriptPlace | null;
  /** Returns the position of a place, or undefined if its line isn't in the script. */
  positionOf(place: ScriptPlace): number | undefined;
  /** Returns a position that is neither above the script nor below its end. */
  clamp(position: number): number;
  indexOf(lineId: unknown): number;
  isAtTop(): boolean;
  isAtEnd(): boolean;
  /** The first shown line that is read aloud, or -1. */
  firstSay(): number;
  /** The last line that somebody speaks, or -1. */
  lastSpoken(): number;
  /** The line to which a step leads: the next that somebody speaks or, after the last of them, the next of any kind. */
  lineAfterStep(direction: 1 | -1): number;
}

/** The average width of a character, as a share of the font size. */
const CHARACTER = 0.52;
const SMALLEST_FONT = 14;
/** The number of lines that are dimmed once they are read. No screen shows more, and each costs time in every frame. */
const DIMMED = 100;

export function scriptColumn(): ScriptColumn {
  let shown: ShownScript | null = null;
  /** Identifies the script and the settings for which the lines were rendered. */
  let renderKey = '';
  let lines: PrompterLine[] = [];
  let elements: HTMLElement[] = [];
  let layout = EMPTY_LAYOUT;
  let position = 0;
  let current = -1;
  let markY = 0;

  const [topPad, bottomPad] = [h('div', { class: 'pr-pad' }), h('div', { class: 'pr-pad' })];
  const text = h('div', { class: 'pr-col' });
  const el = h('div', { class: 'pr-track' }, topPad, text, bottomPad);

  const keyNow = (): string => {
    const { script, focus } = shown ?? {};
    return [script?.rev ?? script?.imported, script?.paras.length, focus, P.names, P.dirs].join('|');
  };
  const clamp = (wanted: number): number => Math.min(layout.maxPos, Math.max(0, wanted));
  const indexOf = (lineId: unknown): number => lines.findIndex(({ id }) => id === lineId);
  const isShown = (at: number): boolean => !!layout.heights[at];
  const isSpoken = (at: number): boolean => isShown(at) && /say|other/.test(lines[at]?.role ?? '');

  return {
    el,
    get lines() {
      return lines;
    },
    get layout() {
      return layout;
    },
    get position() {
      return position;
    },
    get current() {
      return current;
    },
    get markY() {
      return markY;
    },
    isLoaded: () => !!shown,
    use: next => void (shown = next),
    isStale: () => keyNow() !== renderKey,
    render() {
      renderKey = keyNow();
      lines = analyse(shown?.script, shown?.focus);
      elements = lines.map(lineElement);
      // The lines are added once their size is set. Otherwise, reading the stage's size would lay out all of them too.
      text.replaceChildren();
      current = -1;
    },
    fit(stageWidth, stageHeight) {
      const share = COLS.find(([key]) => key === P.col)?.[2] ?? 0.8;
      const width = Math.round(stageWidth * share);
      const font = Math.max(
        SMALLEST_FONT,
        Math.round(width / ((SIZES[P.size] ?? SIZES[5] ?? 25) * CHARACTER)),
      );
      markY = Math.round(stageHeight * P.mark);
      text.style.width = `${width}px`;
      text.style.setProperty('--font', `${font}px`);
      text.style.lineHeight = String(P.spacing);
      topPad.style.height = `${markY}px`;
      bottomPad.style.height = `${Math.max(0, stageHeight - markY)}px`;
      if (!text.hasChildNodes()) text.append(...elements);
      layout = measureLines(lines, elements, font * P.spacing);
    },
    moveTo(wanted) {
      position = clamp(wanted);
      el.style.transform = `translate3d(0, ${-position}px, 0)`;
      const at = lineAtPosition(layout, position);
      if (at === current) return false;
      elements[current]?.classList.remove('now');
      elements[at]?.classList.add('now');
      for (let index = Math.max(0, Math.min(current, at) - DIMMED); index < Math.max(current, at); index++)
        elements[index]?.classList.toggle('past', index < at && index >= at - DIMMED);
      current = at;
      return true;
    },
    readersPlace() {
      const [top, height] = [layout.tops[current], layout.heights[current]];
      return top === undefined || !height
        ? null
        : { id: lines[current]?.id, through: Math.max(0, (position - top) / height) };
    },
    positionOf({ id, through }) {
      const at = indexOf(id);
      const top = layout.tops[at];
      return top === undefined ? undefined : top + through * (layout.heights[at] ?? 0);
    },
    clamp,
    indexOf,
    isAtTop: () => !lines.length || position <= (layout.tops[layout.heights.findIndex(Boolean)] ?? 0) + 1,
    isAtEnd: () => position >= layout.maxPos,
    firstSay: () => lines.findIndex(({ role }, at) => role === 'say' && isShown(at)),
    lastSpoken: () => lines.findLastIndex((_, at) => isSpoken(at)),
    lineAfterStep(direction) {
      // More than a little into a line, a step back leads to its start.
      if (direction < 0 && isSpoken(current) && position > (layout.tops[current] ?? 0) + 2) return current;
      for (const fits of [isSpoken, isShown])
        for (let at = current + direction; at >= 0 && at < lines.length; at += direction)
          if (fits(at)) return at;
      return -1;
    },
  };
}
