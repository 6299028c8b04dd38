/** The box for a new note. Its timecode is taken at the first letter, not when the note is added. */
import { h } from '../core/base/element';
import type { TimecodeLog } from '../core/store/model';
import { button } from '../core/ui/blocks';
import { toast } from '../core/ui/messages';
import { haptic } from '../core/ui/prefs';
import { normaliseTaps } from '../core/ui/tap-guard';
import { isRunning, nowFrames, pushNote, stampText } from './logs';
import { halfNote, keepHalfNote } from './state';
import { fmt } from './timecode';

export interface Composer {
  readonly el: HTMLElement;
  readonly update: (log: TimecodeLog) => void;
}

export function composer(first: TimecodeLog): Composer {
  const { id } = first;
  let log = first;

  const stamp = h('b', { class: 'tc-stamp' });
  const showStamp = (): void => {
    const { frames } = halfNote(id);
    stamp.textContent =
      frames === null ? (log.sync ? 'stamps when you type' : 'not synced') : fmt(frames, log);
  };

  const box = h('textarea', {
    class: 'tc-compose',
    rows: 2,
    enterKeyHint: 'done',
    'aria-label': 'New note',
    'data-draft': true,
    value: halfNote(id).text,
    oninput() {
      const { frames } = halfNote(id);
      keepHalfNote(id, { text: box.value, frames: frames ?? nowFrames(log) });
      showStamp();
    },
    onkeydown(event) {
      if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
      event.preventDefault();
      add();
    },
  });

  function add(): void {
    box.focus();
    const text = box.value.trim();
    if (!text || !pushNote(id, { frames: halfNote(id).frames ?? nowFrames(log), text })) return;
    box.value = '';
    keepHalfNote(id);
    showStamp();
    haptic();
  }

  function markNow(): void {
    const frames = nowFrames(log);
    if (!pushNote(id, { frames, text: '' })) return;
    haptic(20);
    // In a long log, the new row is off the screen.
    toast(`Marked ${stampText(frames, log)}`);
  }

  const addButton = button('+ Add note', add);
  const row = h(
    'div',
    { class: 'card-row' },
    h('p', { class: 'small' }, h('span', { class: 'muted' }, 'Next note at '), stamp),
    button('⏺ Mark now', markNow, '', { title: 'Stamp the current timecode with no text' }),
  );
  normaliseTaps(row);
  const el = h('div', { class: 'card tc-composer' }, row, box, addButton);
  return {
    el,
    update(next) {
      log = next;
      box.placeholder = log.sync
        ? 'Type a note — timecode is captured when you start typing'
        : 'Sync first, or notes are stamped as “unsynced”';
      // Until the timecode runs, Sync or Roll is what to press next.
      addButton.classList.toggle('primary', isRunning(log));
      showStamp();
    },
  };
}
