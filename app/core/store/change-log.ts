/**
 * Edits timecode logs. A log's notes and script merge by their own timestamps, so an edit stamps only what it changed:
 * a note typed on one device must not undo a frame rate that was changed on another.
 */
import { same } from './compare';
import { byId, reportGone, update } from './database';
import type { Draft, LogNote, TimecodeLog } from './model';

/** The log's own fields. They merge together, by `updatedAt`. */
const ownFields = ({ notes, script, scriptAt, dead, updatedAt, ...own }: TimecodeLog): unknown => own;

const noteMap = (log: TimecodeLog): Map<string, LogNote> => new Map(log.notes.map(note => [note.id, note]));

/**
 * Edits a log as it is stored now, and timestamps each part that the callback changed: the log's own fields, its script
 * and every edited note. A removed note leaves its deletion marks. The callback returns false if the note or line that
 * it was going to edit no longer exists.
 * @param options.stampNotes false if the change isn't an edit of the notes themselves. An earlier edit on another
 * device then still wins.
 * @returns false if nothing was stored; the user has then been told
 */
export function changeLog(
  id: string | null | undefined,
  change: (log: Draft<TimecodeLog>) => void | boolean,
  { stampNotes = true } = {},
): boolean {
  const log = byId('logs', id);
  let changed = false;
  if (log)
    update(db => {
      const before = structuredClone(log);
      const draft = log as Draft<TimecodeLog>;
      changed = change(draft) !== false;
      if (!changed) return;
      const now = Date.now();
      if (!same(ownFields(before), ownFields(log))) draft.updatedAt = now;
      if (!same(before.script ?? null, log.script ?? null)) draft.scriptAt = now;
      const notes = noteMap(before);
      for (const note of draft.notes) {
        const old = notes.get(note.id);
        notes.delete(note.id);
        if (stampNotes && old && !same(old, note)) note.upd = now;
      }
      for (const gone of notes.keys()) {
        draft.dead = { ...draft.dead, [gone]: now };
        db.deleted[gone] = now;
      }
    });
  return changed || reportGone();
}
