/** Changes to a log's script. The notes that are pinned to its lines follow. */
import { changeLog } from '../../core/store/change-log';
import { byId } from '../../core/store/database';
import type { Draft, LogNote, Script, ScriptPara, TimecodeLog } from '../../core/store/model';
import { quoteOf } from '../quote';

export const paraOf = (log: TimecodeLog | undefined, lineId: string): ScriptPara | undefined =>
  log?.script?.paras.find(({ id }) => id === lineId);

/** Unpins a note from its line. It keeps its quote. */
function unpin(note: Draft<LogNote>): void {
  note.para = null;
  delete note.start;
  delete note.end;
}

/** A linked device fetches a script again when its `rev` has changed. */
const scriptChanged = (script: Draft<Script>): void => void (script.rev = new Date().toISOString());

/** Replaces a log's script, or removes it for null. Notes whose line is gone keep its quote. */
export const setScript = (logId: string, script: Script | null): boolean =>
  changeLog(
    logId,
    log => {
      log.script = script as Draft<Script> | null;
      const lines = new Set(script?.paras.map(({ id }) => id));
      for (const note of log.notes) if (note.para && !lines.has(note.para)) unpin(note);
    },
    { stampNotes: false },
  );

/** Changes the words of a line. A mark on some of them stays on them if the new line still has them. */
export function setLine(logId: string, lineId: string, text: string): boolean {
  if (paraOf(byId('logs', logId), lineId)?.text === text) return true;
  return changeLog(logId, log => {
    const line = log.script?.paras.find(({ id }) => id === lineId);
    if (!log.script || !line) return false;
    const old = line.text;
    line.text = text;
    // The emphasis was placed on the old words.
    delete line.marks;
    for (const note of log.notes) if (note.para === lineId) followWords(note, old, line);
    scriptChanged(log.script);
    return true;
  });
}

function followWords(note: Draft<LogNote>, old: string, line: ScriptPara): void {
  const words = note.start === undefined ? '' : old.slice(note.start, note.end);
  const start = words ? line.text.indexOf(words) : -1;
  if (start >= 0) {
    note.start = start;
    note.end = start + words.length;
  } else {
    delete note.start;
    delete note.end;
    note.quote = quoteOf(line);
  }
}

/** Takes a line out of the script. Its notes keep their quotes. */
export const dropLine = (logId: string, lineId: string): boolean =>
  changeLog(logId, log => {
    if (!log.script) return false;
    log.script.paras = log.script.paras.filter(({ id }) => id !== lineId);
    for (const note of log.notes) if (note.para === lineId) unpin(note);
    scriptChanged(log.script);
    return true;
  });
