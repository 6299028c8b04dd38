/** One note in a log's list: its timecode, its text, and what it is about. */
import { h, nodes, type Child } from '../core/base/element';
import { byId } from '../core/store/database';
import type { LogNote, TimecodeLog } from '../core/store/model';
import { button } from '../core/ui/components';
import { updateChildren, redrawKeeping } from '../core/ui/redraw';
import { saveWhenLeft, showStored } from '../core/ui/save-when-left';
import { removeIcon } from '../core/ui/remove-icon';
import { guardDoubleTap } from '../core/ui/tap-guard';
import { changeNote, deleteNote, rateTake, stampText } from './logs';
import { quoted } from './quote';
import { ratingOf } from './rating';
import { jumpTo } from './script/view';
import { editStamp } from './stamp-sheet';
import { state } from './state';

export interface NoteRow {
  readonly el: HTMLElement;
  /** Renders the row again if what it shows has changed. */
  readonly update: (note: LogNote, log: TimecodeLog) => void;
}

export function noteRow(logId: string, { id, kind, text: first = '' }: LogNote): NoteRow {
  const isTake = kind === 'roll';
  // The input stays for good: replacing it would end an IME composition, and could close a phone's keyboard.
  const box = textBox(id, first);
  const boxed = h(
    'div',
    { class: 'tc-grow' },
    saveWhenLeft(box, typed => changeNote(logId, id, stored => void (stored.text = typed.trim()))),
  );
  const classes = ['tc-note', isTake && 'tc-take', id === state.added && 'new'];
  const el = h('div', { role: 'listitem', class: classes.filter(Boolean).join(' '), 'data-id': id });
  let shown = '';

  /** Reads the note as stored now: a merge replaces all records. */
  function withNote(act: (log: TimecodeLog, note: LogNote) => void): void {
    const log = byId('logs', logId);
    const note = log?.notes.find(one => one.id === id);
    if (log && note) act(log, note);
  }

  const content = (note: LogNote, log: TimecodeLog): Child => [
    button(stampText(note.frames, log), () => withNote(editStamp), 'ghost small tc-at', {
      title: 'Edit timecode',
      'data-fk': `at:${id}`,
    }),
    boxed,
    removeIcon(
      'Delete note',
      () => deleteNote(logId, id),
      { list: 'notes', what: () => `${stampText(note.frames, log)} ${box.value}` },
      { class: 'btn ghost icon tc-remove', 'data-fk': `remove:${id}` },
    ),
    (note.quote || isTake) &&
      h('div', { class: 'tc-about' }, note.quote && quoteButton(note), isTake && take(note)),
  ];

  const quoteButton = (note: LogNote): HTMLElement =>
    button([quoted(note), note.para && ' ↗'], () => withNote(jumpTo), 'ghost small tc-quote', {
      'aria-label': 'Show this line in the script',
    });

  function take(note: LogNote): Child {
    const { dur } = note;
    const [words, name, next] = RATINGS[ratingOf(note) ?? 'none'];
    return [
      dur && h('span', { class: 'muted small' }, `take length ${dur}`),
      // A double tap would rate a good take as no good.
      guardDoubleTap(
        button(words, () => rateTake(logId, id, next), 'ghost small', {
          'data-fk': `rate:${id}`,
          'aria-label': `Take rating: ${name}. Tap to change it`,
        }),
      ),
    ];
  }

  return {
    el,
    update(note, log) {
      const { frames, text, dur, rate, quote, para, start } = note;
      const now = [frames, text, dur, rate, quote, para, start, log.rate].join('|');
      if (now === shown) return;
      shown = now;
      showStored(box, text ?? '');
      redrawKeeping(el, () => updateChildren(el, nodes(content(note, log))));
      fit(box);
    },
  };
}

/** Each rating's button, its name, and the rating that a tap gives. */
const RATINGS = {
  none: ['☆ Rate', 'none', 'good'],
  good: ['★ Good', 'good', 'ng'],
  ng: ['✕ No good', 'no good', null],
} as const;

function textBox(id: string, text: string): HTMLTextAreaElement {
  const box: HTMLTextAreaElement = h('textarea', {
    class: 'tc-text',
    rows: 1,
    value: text,
    placeholder: 'Tap to add text…',
    'aria-label': 'Note text',
    'data-fk': `text:${id}`,
    oninput: () => fit(box),
    onkeydown(event) {
      if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
      event.preventDefault();
      box.blur();
    },
  });
  return box;
}

/** Hands the text to the stylesheet, which makes the box as high as its text. */
const fit = (box: HTMLTextAreaElement): void =>
  box.parentElement?.setAttribute('data-text', box.value || box.placeholder);
