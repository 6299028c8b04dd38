/** What the prompter reads from a log and remembers about it. */
import { changeLog } from '../core/store/change-log';
import type { TimecodeLog } from '../core/store/model';

/** The line that each log's prompter was last on, by log id. Only in memory. */
export const lastLine = new Map<string, string>();

/** The one speaker whose lines are read, or an empty string for everyone. The choice travels with the log. */
export const focusOf = (log: TimecodeLog | undefined): string => log?.prompt?.focus ?? '';

export const setFocus = (logId: string, focus: string): boolean =>
  changeLog(logId, log => void (log.prompt = { ...log.prompt, focus }));
