/** The scripts that other logs hold, for a new log to copy. */
import type { Script, TimecodeLog } from '../../core/store/model';

const MOST = 6;

export interface LogWithScript extends TimecodeLog {
  readonly script: Script;
}

const hasScript = (log: TimecodeLog): log is LogWithScript => !!log.script?.paras.length;

/** Returns the logs that have a script with at least one line, those with the newest script first. */
export const logsWithScript = (logs: readonly TimecodeLog[]): LogWithScript[] =>
  logs.filter(hasScript).sort((a, b) => (b.scriptAt || 0) - (a.scriptAt || 0));

/** Returns the logs whose scripts are offered to a log. A script that several of them hold is offered once. */
export function recentScripts(logs: readonly TimecodeLog[], logId: string | undefined): LogWithScript[] {
  const offered = new Map<string, LogWithScript>();
  for (const log of logsWithScript(logs.filter(({ id }) => id !== logId))) {
    const { name, paras } = log.script;
    const likeness = JSON.stringify([name, paras.length, paras[0]?.text]);
    if (!offered.has(likeness)) offered.set(likeness, log);
  }
  return [...offered.values()].slice(0, MOST);
}

/** Copies a script with its lines and their ids, but as one that was never edited. */
export function copyOfScript({ rev, ...script }: Script): Script {
  return { ...structuredClone(script), imported: new Date().toISOString() };
}
