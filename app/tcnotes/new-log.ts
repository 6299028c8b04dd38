/** Makes logs without asking for their settings. */
import { todayISO } from '../core/base/dates';
import { by, uid } from '../core/base/text';
import { db, upsert } from '../core/store/database';
import type { Script, TimecodeLog } from '../core/store/model';
import { switchLog } from './state';

const byCreated = by<TimecodeLog>(({ created }) => String(created ?? ''));

/** Makes a log for a script that was added while no log was open, and opens it. */
export function newLogFor(script: Script): void {
  const [newest] = [...db.logs].sort((a, b) => byCreated(b, a));
  const id = uid();
  upsert('logs', {
    id,
    title: script.name || 'Script',
    created: todayISO(),
    rate: newest?.rate ?? '23.976',
    mode: 'free',
    notes: [],
    sync: null,
    take: 0,
    autoTakes: true,
    script,
    scriptAt: Date.now(),
  });
  switchLog(id, 'script');
}
