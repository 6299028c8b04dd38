/**
 * Finds the day of a timecode that the user read or typed. Timecode has no date, but stored counts keep growing past
 * midnight, so that notes stay in order. Whether a day has passed follows from the time since the log's other timecodes,
 * and not from the last of them alone: that may be the mistake which the user is correcting.
 */
import type { LogNote, TimecodeLog } from '../core/store/model';
import { offsetOf } from './clock';
import { framesIn, nearest, onDayOf, rate } from './timecode';

/** A frame count, and when the camera showed it, in ms on this device's clock. */
interface Shown {
  readonly frames: number;
  readonly ms: number;
}

/** Room for a camera that drifts, another device's clock, and a note that took a while to type, in seconds. */
const ROOM = 300;
/** Notes are corrected to earlier moments rather than later ones: to up to 18 hours before, or 6 hours after, in seconds. */
const EARLIER = 6 * 3600;

/** After this time, a log is used for another shoot, and counts from its own first day, in ms. */
const LONGEST_SHOOT = 7 * 86_400_000;

/** Returns the timecodes of the shoot at a moment, the latest first. */
function knownCounts({ notes, sync }: TimecodeLog, now: number): Shown[] {
  const known = notes.flatMap(({ frames, at }) => {
    const ms = momentOf(at);
    return typeof frames === 'number' && ms ? { frames, ms } : [];
  });
  known.sort((a, b) => b.ms - a.ms);
  // The sync comes last: it can be a mistake that was noticed before any note was taken.
  if (sync) known.push({ frames: sync.frames, ms: sync.ms - offsetOf(sync.dev) });
  return known.filter(({ ms }) => Math.abs(now - ms) < LONGEST_SHOOT);
}

/** Returns 0 for a note without a valid time. */
const momentOf = (at: LogNote['at']): number => new Date(at ?? NaN).getTime() || 0;

/** Returns by how many frames the timecode advanced. In record run it stands still, except during takes. */
const ranBetween = (log: TimecodeLog, from: number, to: number): number =>
  log.mode === 'record' ? 0 : framesIn((to - from) / 1000, rate(log.rate));

/**
 * Returns the count that agrees best with the log's other timecodes. Returns null if it contradicts them all, because one
 * was a mistake or the camera's timecode was set anew.
 */
function agreedCount(log: TimecodeLog, { frames, ms }: Shown, others: readonly Shown[]): number | null {
  const fps = rate(log.rate);
  const room = framesIn(ROOM, fps);
  let [agreed, smallest]: [number | null, number] = [null, Infinity];
  for (const other of others) {
    const expected = other.frames + ranBetween(log, other.ms, ms);
    const count = nearest(frames, expected, fps);
    const off = count - expected;
    // In record run, takes can have filled any part of the time in between.
    const takes = log.mode === 'record' ? framesIn((ms - other.ms) / 1000, fps) : 0;
    const possible = off >= Math.min(0, takes) - room && off <= Math.max(0, takes) + room;
    if (possible && Math.abs(off) < smallest) [agreed, smallest] = [count, Math.abs(off)];
  }
  return agreed;
}

/** Returns the count of a timecode that was synced. */
export function countOfSync(log: TimecodeLog, shown: Shown): number {
  const others = knownCounts(log, shown.ms);
  const agreed = agreedCount(log, shown, others);
  const [last] = others;
  if (agreed !== null || !last) return agreed ?? shown.frames;
  // Count the midnights that this timecode has itself passed since the last one.
  const ran = ranBetween(log, last.ms, shown.ms);
  return onDayOf(shown.frames - ran, last.frames, rate(log.rate)) + ran;
}

/** Returns the count of a timecode that was typed for a note. The one that the note has can be a mistake. */
export function countOfNote(log: TimecodeLog, { id, at }: LogNote, frames: number): number {
  const ms = momentOf(at);
  const others = knownCounts({ ...log, notes: log.notes.filter(note => note.id !== id) }, ms);
  const agreed = agreedCount(log, { frames, ms }, others);
  const [closest] = others.sort((a, b) => Math.abs(a.ms - ms) - Math.abs(b.ms - ms));
  if (agreed !== null || !closest) return agreed ?? frames;
  const fps = rate(log.rate);
  const expected = closest.frames + ranBetween(log, closest.ms, ms);
  return nearest(frames, expected - framesIn(EARLIER, fps), fps);
}
