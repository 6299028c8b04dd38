/** The notes of a log, in timecode order. A log can hold thousands, so only the rows that changed are rendered. */
import { h } from '../core/base/element';
import { by, groupBy } from '../core/base/text';
import type { LogNote, TimecodeLog } from '../core/store/model';
import { fill } from '../core/ui/redraw';
import { noteRow, type NoteRow } from './note-row';
import { rate, secondsOf } from './timecode';

const framesOf = ({ frames }: LogNote): number => frames ?? -Infinity;
const byTime = by<LogNote>(({ at }) => String(at ?? ''));

/** Unsynced notes come first. */
const inOrder = (notes: readonly LogNote[]): LogNote[] =>
  // The difference between two unsynced notes is NaN (-Infinity minus -Infinity).
  [...notes].sort((a, b) => framesOf(a) - framesOf(b) || byTime(a, b));

const GROUP_SECONDS = 300;

export interface NotesList {
  readonly el: HTMLElement;
  readonly update: (log: TimecodeLog) => void;
}

export function notesList(logId: string): NotesList {
  const rows = new Map<string, NoteRow>();
  const groups = new Map<number, HTMLElement>();
  const list = h('div', { class: 'block-card tc-notes', role: 'list', 'aria-label': 'Notes' });
  const none = h('p', { class: 'muted' }, 'Notes appear here, in timecode order.');
  const el = h('div', null);

  function rowOf(note: LogNote, log: TimecodeLog): HTMLElement {
    const row = rows.get(note.id) ?? noteRow(logId, note);
    rows.set(note.id, row);
    row.update(note, log);
    return row.el;
  }

  /**
   * Renders the notes in groups, which the stylesheet skips while they are off the screen. A group is a span of timecode
   * and not a number of rows: a row that moved to another group while someone types in it would lose the focus.
   */
  function groupsOf(log: TimecodeLog): HTMLElement[] {
    const fps = rate(log.rate);
    const spans = groupBy(inOrder(log.notes), note =>
      Math.floor(secondsOf(framesOf(note), fps) / GROUP_SECONDS),
    );
    return [...spans].map(([span, notes]) => {
      const group = groups.get(span) ?? h('div', { class: 'tc-group', role: 'presentation' });
      groups.set(span, group);
      group.style.setProperty('--rows', String(notes.length));
      fill(
        group,
        notes.map(note => rowOf(note, log)),
      );
      return group;
    });
  }

  return {
    el,
    update(log) {
      const place = focusedPlace(list);
      fill(list, groupsOf(log));
      fill(el, [log.notes.length ? list : none]);
      if (place >= 0) focusPlace(list, place);
      const kept = new Set(log.notes.map(({ id }) => id));
      for (const id of rows.keys()) if (!kept.has(id)) rows.delete(id);
    },
  };
}

const rowsIn = (list: HTMLElement): Element[] => [...list.querySelectorAll('.tc-note')];

/** Returns the place of the row that has the focus, or -1. */
function focusedPlace(list: HTMLElement): number {
  const row = document.activeElement?.closest('.tc-note');
  return row && list.contains(row) ? rowsIn(list).indexOf(row) : -1;
}

/** If the focused row was removed, moves the focus to the ✕ of the row that took its place. */
function focusPlace(list: HTMLElement, place: number): void {
  if (list.contains(document.activeElement)) return;
  const left = rowsIn(list);
  const next = left[Math.min(place, left.length - 1)];
  next?.querySelector<HTMLElement>('.tc-remove')?.focus({ preventScroll: true });
}
