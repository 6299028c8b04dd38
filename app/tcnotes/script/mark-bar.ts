/** The bar under a script. It stamps the chosen line or words with the running timecode. */
import { h, setTextIfChanged } from '../../core/base/element';
import { byId, reportGone } from '../../core/store/database';
import type { TimecodeLog } from '../../core/store/model';
import { button } from '../../core/ui/components';
import { onUse } from '../../core/ui/load';
import { keepLostText } from '../../core/ui/lost-text';
import { nowFrames, nowTc, pushNote, stampText } from '../logs';
import { loadPrompter } from '../prompter-pane';
import { quoted } from '../quote';
import { prompter } from '../slots';
import { state, type Target } from '../state';
import { confirmMark } from '../takes';
import { paraOf } from './changes';
import { editLine } from './line-sheet';
import { focusScriptLine } from './lines';
import { askForNote } from './note-sheets';

const CLOCK_MS = 250;

const getPrompter = onUse('the prompter', loadPrompter);

export interface MarkBar {
  readonly el: HTMLElement;
  /** Shows the chosen line or words. */
  readonly showTarget: () => void;
  readonly focus: () => void;
  readonly destroy: () => void;
}

/** @param onTarget called after the bar has let the target go */
export function markBar({ id, rate }: TimecodeLog, onTarget: () => void): MarkBar {
  const words = h('span', { class: 'sc-target' });
  const clock = h('span', { class: 'sc-clock', role: 'timer' });
  /** Whether the last press in the bar came from a key. Scrolling to the line would disturb a finger or a mouse. */
  let byKey = false;

  const tick = (): void => {
    const log = byId('logs', id);
    setTextIfChanged(clock, (log && nowTc(log)) ?? 'not synced');
  };

  function mark(frames: number | null, target: Target, text = ''): void {
    const log = byId('logs', id);
    if (!log) {
      keepLostText(text, 'Note');
      return void reportGone();
    }
    const focused = el.contains(document.activeElement);
    state.target = null;
    getSelection()?.removeAllRanges();
    onTarget();
    // While the note was typed, another device may have removed the line.
    const pin = paraOf(log, target.para) ? target : { para: null, quote: target.quote };
    if (!pushNote(id, { frames, text, ...pin })) return;
    confirmMark(frames, log);
    // From the keyboard, the next line is then one Tab away.
    if (focused) focusScriptLine(target.para, { scroll: byKey });
  }

  /** Makes a button that acts on the chosen line or words, at the running timecode. */
  const action = (words: string, act: (target: Target, frames: number | null) => void): HTMLButtonElement =>
    button(words, () => {
      const log = byId('logs', id);
      if (log && state.target) act(state.target, nowFrames(log));
    });
  const actions = [
    action('⏱ Mark', (target, frames) => mark(frames, target)),
    action('✎ Mark + note', (target, frames) =>
      askForNote(stampText(frames, { rate }), target, text => mark(frames, target, text)),
    ),
    ...prompter
      .entries()
      .map(() =>
        action('📜 Prompt from here', async ({ para }) =>
          (await getPrompter())?.openPrompter(id, { from: para }),
        ),
      ),
    action('✏ Edit line', ({ para }) => editLine(id, para)),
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
        focusScriptLine(target.para, { scroll: true });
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
      words.classList.toggle('chosen', !!target);
      for (const action of actions) action.disabled = !target;
    },
    focus: () => actions[0]?.focus(),
    destroy: () => clearInterval(timer),
  };
}
