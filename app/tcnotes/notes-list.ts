/** The notes of a log, in timecode order. A log can hold thousands, so only the rows that changed are rendered. */
import { h, nodes, type Child } from '../core/base/element';
import { by } from '../core/base/text';
import { byId } from '../core/store/database';
import type { LogNote, TimecodeLog } from '../core/store/model';
import { button } from '../core/ui/blocks';
import { fill, redrawKeeping } from '../core/ui/redraw';
import { saveWhenLeft } from '../core/ui/save-when-left';
import { removeIcon } from '../core/ui/tap-guard';
import { changeNote, deleteNote, rateTake, stampText } from './logs';
import { quoted } from './quote';
import { jumpTo } from './script/view';
import { editStamp } from './stamp-sheet';
import { state } from './state';

const framesOf = ({ frames }: LogNote): number => frames ?? -Infinity;
const byTime = by<LogNote>(({ at }) => String(at ?? ''));

/** Unsynced notes come first. */
const inOrder = (notes: readonly LogNote[]): LogNote[] =>
  // Two unsynced notes differ by NaN.
  [...notes].sort((a, b) => framesOf(a) - framesOf(b) || byTime(a, b));

interface Row {
  readonly el: HTMLElement;
  /** What the row shows, to tell whether it has changed. */
  shown: string;
}

export interface NotesList {
  readonly el: HTMLElement;
  readonly update: (log: TimecodeLog) => void;
}

export function notesList(logId: string): NotesList {
  const rows = new Map<string, Row>();
  const list = h('ol', { class: 'block-card tc-notes', 'aria-label': 'Notes' });
  const none = h('p', { class: 'muted' }, 'Notes appear here, in timecode order.');
  const el = h('div', null);

  function rowOf(note: LogNote, log: TimecodeLog): HTMLElement {
    const { id, frames, text, kind, dur, rate, quote, para, start } = note;
    const row = rows.get(id) ?? { el: emptyRow(note), shown: '' };
    const shown = [frames, text, kind, dur, rate, quote, para, start, log.rate].join('|');
    if (row.shown !== shown) {
      redrawKeeping(row.el, () => row.el.replaceChildren(...nodes(content(note, log))));
      for (const box of row.el.querySelectorAll('textarea')) fitText(box);
      row.shown = shown;
      rows.set(id, row);
    }
    return row.el;
  }

  /** After the focused row was removed, the focus goes to the same button of the row that took its place. */
  function keepFocus(change: () => void): void {
    const focused = document.activeElement?.closest('.tc-note');
    const place = focused && list.contains(focused) ? [...list.children].indexOf(focused) : -1;
    change();
    if (place < 0 || focused?.isConnected) return;
    const next = list.children[Math.min(place, list.children.length - 1)];
    next?.querySelector<HTMLElement>('.tc-remove')?.focus({ preventScroll: true });
  }

  return {
    el,
    update(log) {
      const wanted = inOrder(log.notes).map(note => rowOf(note, log));
      if (rows.size > wanted.length) {
        const kept = new Set(log.notes.map(({ id }) => id));
        for (const id of rows.keys()) if (!kept.has(id)) rows.delete(id);
      }
      keepFocus(() => fill(list, wanted));
      fill(el, [wanted.length ? list : none]);
    },
  };

  function content(note: LogNote, log: TimecodeLog): Child {
    const { id } = note;
    return [
      button(stampText(note.frames, log), () => withNote(id, editStamp), 'ghost small tc-at', {
        title: 'Edit timecode',
        'data-fk': `at:${id}`,
      }),
      noteText(note),
      removeIcon('Delete note', () => deleteNote(logId, id), {
        class: 'btn ghost icon tc-remove',
        'data-fk': `remove:${id}`,
      }),
      (note.quote || note.kind === 'roll') &&
        h('div', { class: 'tc-about' }, note.quote && quoteButton(note), note.kind === 'roll' && take(note)),
    ];
  }

  /** Reads the note as stored now: a merge replaces all records. */
  function withNote(id: string, act: (log: TimecodeLog, note: LogNote) => void): void {
    const log = byId('logs', logId);
    const note = log?.notes.find(one => one.id === id);
    if (log && note) act(log, note);
  }

  function quoteButton(note: LogNote): HTMLElement {
    const words = [quoted(note), note.para && ' ↗'];
    return button(words, () => withNote(note.id, jumpTo), 'ghost small tc-quote', {
      'aria-label': 'Show this line in the script',
      'data-fk': `quote:${note.id}`,
    });
  }

  function noteText({ id, text = '' }: LogNote): HTMLElement {
    const box = saveWhenLeft(
      h('textarea', {
        class: 'tc-text',
        rows: 1,
        value: text,
        placeholder: 'Tap to add text…',
        'aria-label': 'Note text',
        'data-fk': `text:${id}`,
        oninput: ({ target }) => fitText(target as HTMLTextAreaElement),
        onkeydown(event) {
          if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
          event.preventDefault();
          (event.target as HTMLElement).blur();
        },
      }),
      typed => changeNote(logId, id, note => void (note.text = typed.trim())),
    );
    return h('div', { class: 'tc-grow' }, box);
  }

  function take({ id, dur, rate }: LogNote): Child {
    const [words, name, next] = RATINGS[rate ?? 'none'];
    return [
      dur && h('span', { class: 'muted small' }, `take length ${dur}`),
      button(words, () => rateTake(logId, id, next), 'ghost small tc-rating', {
        'data-fk': `rate:${id}`,
        'aria-label': `Take rating: ${name}. Tap to change it`,
      }),
    ];
  }
}

const RATINGS = {
  none: ['☆ Rate', 'none', 'good'],
  good: ['★ Good', 'good', 'ng'],
  ng: ['✕ No good', 'no good', null],
} as const;

const emptyRow = ({ id, kind }: LogNote): HTMLElement =>
  h('li', {
    class: `tc-note${kind === 'roll' ? ' tc-take' : ''}${id === state.added ? ' new' : ''}`,
    'data-id': id,
  });

/** Passes the text to the stylesheet, which makes the box as high as its text. */
const fitText = (box: HTMLTextAreaElement): void => void (box.parentElement!.dataset.text = box.value);
