/** Stores and clears a log's sync point. In record run, a sync can also start or end a take. */
import { changeLog } from '../../core/store/change-log';
import { byId } from '../../core/store/database';
import type { TimecodeLog } from '../../core/store/model';
import { me } from '../clock';
import { nowFrames } from '../logs';
import { countTake, endTake, openTake } from '../takes';
import { carryTc, nearest, rate, type FrameRate, type SyncPoint } from '../timecode';

export interface SeenTimecode {
  readonly frames: number;
  /** The frame rate in which `frames` counts. */
  readonly fps: FrameRate;
  /** When the camera showed it. */
  readonly ms: number;
  readonly how: 'typed' | 'camera';
  /** Whether the camera is recording. It only matters in record run. */
  readonly recording: boolean;
}

/** Until a record-run log is synced, its takes are timed by the wall clock. */
const hasWallClockTake = ({ open, sync }: Pick<TimecodeLog, 'open' | 'sync'>): boolean => !!open && !sync;

/** The longest shoot, in ms. */
const SHOOT_MS = 16 * 3_600_000;

/** Returns the last moment at which the camera's timecode was known. After the sync was cleared, that is a note's. */
function lastKnown({ sync, notes, mode }: TimecodeLog): SyncPoint | undefined {
  if (sync) return sync;
  const stamps = notes.flatMap(({ frames, at }) =>
    typeof frames === 'number' ? { frames, ms: Date.parse(String(at)) || 0, rolling: mode !== 'record' } : [],
  );
  return stamps.sort((a, b) => b.ms - a.ms)[0];
}

/**
 * Returns the synced frame count at the log's own frame rate, which another device may have changed while the sheet was
 * open. A count goes on past midnight. If a later sync of the same shoot didn't, its notes would precede the evening's.
 */
function countIn(log: TimecodeLog, { frames, fps, ms }: SeenTimecode): number {
  const own = rate(log.rate);
  const synced = carryTc(frames, fps, own);
  const known = lastKnown(log);
  const sameShoot = !!known && Math.abs(ms - known.ms) < SHOOT_MS;
  return sameShoot ? nearest(synced, nowFrames({ ...log, sync: known }) ?? synced, own) : synced;
}

/** @returns false if the log was deleted meanwhile; the user has then been told */
export function applySync(logId: string, seen: SeenTimecode): boolean {
  const { ms, how, recording } = seen;
  const log = byId('logs', logId);
  const recordRun = log?.mode === 'record';
  const synced = log ? countIn(log, seen) : 0;
  // The clock that times the take stops here.
  if (recordRun && !recording) endTake(logId, synced);
  return changeLog(logId, draft => {
    if (recordRun) {
      const rolling = !!draft.sync && draft.sync.rolling !== false;
      if (recording && !rolling && !hasWallClockTake(draft)) countTake(draft, synced);
      // From now on, the log's own clock times its takes.
      delete draft.open;
      delete draft.openAt;
      delete draft.openDev;
    }
    const rolling = !recordRun || recording;
    draft.sync = { frames: synced, ms, how, rolling, dev: me.id, at: new Date().toISOString() };
  });
}

export function clearSync(logId: string): boolean {
  // Without its clock, a take could no longer get a length.
  if (byId('logs', logId)?.mode === 'record' && openTake(logId)) endTake(logId);
  return changeLog(logId, log => void (log.sync = null));
}
