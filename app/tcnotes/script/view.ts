/** A log's script, with the notes that are pinned to its lines. */
import { h } from '../../core/base/element';
import { count, groupBy } from '../../core/base/text';
import type { LogNote, Script, TimecodeLog } from '../../core/store/model';
import { button, empty } from '../../core/ui/components';
import { facts } from '../../core/ui/facts';
import { toast } from '../../core/ui/messages';
import { importScript } from './open';
import { quoteOf } from '../quote';
import { showView, state } from '../state';
import { paraOf, setScript } from './changes';
import { scriptLineElement, flashScriptLine, scriptLineButton, scriptLineIdOf } from './lines';
import { markBar } from './mark-bar';
import { selectedWords } from './selection';
import './view.css';

export interface ScriptView {
  readonly el: HTMLElement;
  /** Shows which line is chosen. Call it after a change of the target. */
  readonly showTarget: () => void;
  /** Stops the view's timer and listeners. Call it before the next draw. */
  readonly destroy: () => void;
}

export const scriptView = (log: TimecodeLog): ScriptView =>
  log.script
    ? withScript(log, log.script)
    : {
        el: empty(
          'Add the script, then tap any line (or press and hold to select words) to pin a timecode note to it.',
          button('📄 Add script', () => importScript(log)),
        ),
        showTarget: () => {},
        destroy: () => {},
      };

/** The chosen line may have been edited or removed since it was chosen. */
function settleTarget(log: TimecodeLog): void {
  const { target } = state;
  const line = target && paraOf(log, target.para);
  if (!target || (line && quoteOf(line, target.start, target.end) === target.quote)) return;
  state.target = line && target.start === undefined ? { para: target.para, quote: quoteOf(line) } : null;
}

function withScript(log: TimecodeLog, script: Script): ScriptView {
  settleTarget(log);
  const pinned = log.notes.filter(({ para }) => para);
  const notes = groupBy(pinned, ({ para }) => para);
  const bar = markBar(log, showTarget);
  const list = h(
    'div',
    { class: 'sc-lines', onclick: onPress },
    script.paras.map(line => scriptLineElement(log, line, notes.get(line.id) ?? [])),
  );
  const el = h('section', { class: 'script' }, headOf(log, script, pinned.length), list, bar.el);

  function showTarget(): void {
    const { target } = state;
    list.querySelector('.sc-choose[aria-pressed="true"]')?.setAttribute('aria-pressed', 'false');
    if (target && target.start === undefined)
      scriptLineButton(target.para, list)?.setAttribute('aria-pressed', 'true');
    bar.showTarget();
  }

  function onPress({ target, detail }: MouseEvent): void {
    const pressed = target as Element;
    const lineId = scriptLineIdOf(pressed);
    const line = lineId && paraOf(log, lineId);
    // The click that ends a selection isn't a press on the line.
    if (!line || pressed.closest('.sc-badge') || getSelection()?.isCollapsed === false) return;
    const letGo = state.target?.para === lineId && state.target.start === undefined;
    state.target = letGo ? null : { para: lineId, quote: quoteOf(line) };
    showTarget();
    // A click has a `detail` of 0 only if it came from a key.
    if (!letGo && detail === 0) bar.focus();
  }

  function onSelection(): void {
    const words = selectedWords(list);
    if (!words) return;
    const { lineId, start, end } = words;
    const line = paraOf(log, lineId);
    if (!line) return;
    state.target = { para: lineId, start, end, quote: quoteOf(line, start, end) };
    showTarget();
  }

  // Keeps a focused line clear of the bar, whose buttons can wrap.
  const resized = new ResizeObserver(() => el.style.setProperty('--bar', `${bar.el.offsetHeight}px`));
  resized.observe(bar.el);
  document.addEventListener('selectionchange', onSelection);
  showTarget();
  return {
    el,
    showTarget,
    destroy() {
      resized.disconnect();
      document.removeEventListener('selectionchange', onSelection);
      bar.destroy();
    },
  };
}

const headOf = (log: TimecodeLog, { name, paras }: Script, marks: number): HTMLElement =>
  h(
    'div',
    { class: 'sc-head' },
    h('p', null, facts(name, count(paras.length, 'line'), count(marks, 'mark'))),
    h(
      'div',
      { class: 'actions' },
      button('Replace', () => importScript(log), 'ghost small'),
      button('Remove', () => removeScript(log.id), 'ghost small danger'),
    ),
  );

function removeScript(logId: string): void {
  state.target = null;
  setScript(logId, null);
}

/** Shows the line that a note is pinned to. */
export function jumpTo(log: TimecodeLog, { para }: LogNote): void {
  if (!para || !paraOf(log, para)) return toast('This note is no longer pinned to a line');
  showView('script');
  flashScriptLine(para);
}
