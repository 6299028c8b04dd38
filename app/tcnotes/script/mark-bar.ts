/** The bar under a script. It stamps the chosen line or words with the running timecode. */
import { h } from '../../core/base/element';
import { byId } from '../../core/store/database';
import type { TimecodeLog } from '../../core/store/model';
import { button } from '../../core/ui/blocks';
import { nowFrames, nowTc, pushNote } from '../logs';
import { quoted } from '../quote';
import { state } from '../state';
import { tellMarked } from '../takes';
import { editLine } from './line-sheet';
import { focusLine } from './lines';
import { askForNote } from './note-sheets';

const CLOCK_MS = 250;

export interface MarkBar {
  readonly el: HTMLElement;
  /** Shows the chosen line or words. */
  readonly showTarget: () => void;
  readonly focus: () => void;
  readonly destroy: () => void;
}

/** @param onTarget called after the bar has let the target go */
export function markBar({ id }: TimecodeLog, onTarget: () => void): MarkBar {
  const words = h('span', { class: 'sc-target' });
  const clock = h('span', { class: 'sc-clock', role: 'timer' });
  /** Whether the last press in the bar came from a key. Scrolling to the line would disturb a finger or a mouse. */
  let byKey = false;

  const tick = (): void => {
    const log = byId('logs', id);
    clock.textContent = (log && nowTc(log)) ?? 'not synced';
  };

  function mark(frames: number | null, text = ''): void {
    const { target } = state;
    const log = byId('logs', id);
    if (!target || !log) return;
    const focused = el.contains(document.activeElement);
    state.target = null;
    getSelection()?.removeAllRanges();
    onTarget();
    if (!pushNote(id, { frames, text, ...target })) return;
    tellMarked(frames, log);
    // From the keyboard, the next line is then one Tab away.
    if (focused) focusLine(target.para, { scroll: byKey });
  }

  const markNow = (): void => {
    const log = byId('logs', id);
    if (log) mark(nowFrames(log));
  };
  /** Takes the timecode before the note is typed. */
  const markWithNote = (): void => {
    const log = byId('logs', id);
    if (!log || !state.target) return;
    const frames = nowFrames(log);
    askForNote(log, frames, state.target, text => mark(frames, text));
  };
  const actions = [
    button('⏱ Mark', markNow),
    button('✎ Mark + note', markWithNote),
    button('✏ Edit line', () => state.target && editLine(id, state.target.para)),
  ];

  const el = h(
    'div',
    {
      class: 'sc-bar',
      role: 'group',
      'aria-label': 'Mark the chosen line',
      onkeydown: event => {
        const { target } = state;
        if (event.key !== 'Escape' || !target || target.start !== undefined) return;
        event.preventDefault();
        state.target = null;
        onTarget();
        focusLine(target.para, { scroll: true });
      },
    },
    h('p', null, words, clock),
    h('div', { class: 'actions' }, actions),
  );
  el.addEventListener('click', ({ detail }) => (byKey = detail === 0), { capture: true });

  tick();
  const timer = setInterval(tick, CLOCK_MS);
  return {
    el,
    showTarget() {
      const { target } = state;
      words.textContent = target
        ? quoted(target)
        : 'Tap a line, or press and hold to select words, then Mark.';
      for (const action of actions) action.disabled = !target;
    },
    focus: () => actions[0]?.focus(),
    destroy: () => clearInterval(timer),
  };
}
