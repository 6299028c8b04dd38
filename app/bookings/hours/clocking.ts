/**
 * Starts and stops shifts and breaks. The clock's state lives in the store, so all windows and devices share it.
 *
 * Two devices can each start the clock before they sync. On the same job, the two shifts then pause and stop as one. On two
 * jobs, each is stopped by itself. A job is named by the id of its booking, or by an empty string for no booking.
 */
import { ymd } from '../../core/base/dates';
import { changeRecords, db, upsert } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import type { Break, Draft, Shift } from '../../core/store/model';
import { currentBreak, jobOf, joinOverlapping, MINUTE, onBreak } from './shifts';

const isRunning = ({ end }: Shift): boolean => end == null;

/** Returns the job of the running shift. If shifts run on several jobs, it returns the first one's. */
const runningJob = (): string => jobOf(db.shifts.find(isRunning));

/** Returns the hours of a job for adding up: shifts that overlap are joined. */
export const hoursOf = (job: string): Shift[] =>
  joinOverlapping(db.shifts.filter(shift => jobOf(shift) === job));

export const running = (job = runningJob()): Shift | null => hoursOf(job).find(isRunning) ?? null;

const isRunningOn =
  (job: string) =>
  (shift: Shift): boolean =>
    isRunning(shift) && jobOf(shift) === job;

/** Changes the running shifts of a job. Returns false if there is none. */
const changeRunning = (job: string, change: (shift: Draft<Shift>) => void): boolean =>
  changeRecords('shifts', isRunningOn(job), change);

function closeBreaks(shift: Draft<Shift>, at: number): void {
  for (const pause of shift.breaks) pause.end ??= at;
}

/** Starts the clock. Returns false if it is already running. */
export function startShift(bookingId: string | null, kind: 'shoot' | 'edit' = 'shoot'): boolean {
  if (running()) return false;
  const now = Date.now();
  return upsert('shifts', { bookingId, kind, date: ymd(now), start: now, end: null, breaks: [] });
}

/** Stops the clock and any open break. Returns the stopped shift, or null if none was running. */
export function stopShift(job = runningJob()): Shift | null {
  const live = running(job);
  const now = Date.now();
  changeRunning(job, shift => {
    closeBreaks(shift, now);
    shift.end = now;
  });
  return hoursOf(job).find(({ id }) => id === live?.id) ?? null;
}

/**
 * Removes the running shifts of a job if the clock was only started by mistake, less than a minute ago. Stored, they would
 * count as a day of work. Returns false if the job has no running shift, or one that is real.
 */
export function discardMistake(job: string): boolean {
  const shifts = db.shifts.filter(isRunningOn(job));
  const isMistake = ({ start, breaks }: Shift): boolean => {
    const length = Date.now() - start;
    // A start in the future comes from another device, whose clock runs ahead.
    return length >= 0 && length < MINUTE && !breaks.length;
  };
  if (!shifts.length || !shifts.every(isMistake)) return false;
  for (const { id } of shifts) remove('shifts', id);
  return true;
}

/** Starts a break of `planned` minutes. Returns false if no shift is running or a break is already open. */
export function startBreak(planned: number, job = runningJob()): boolean {
  const start = Date.now();
  return (
    !onBreak(running(job)) &&
    changeRunning(job, shift => void shift.breaks.push({ start, end: null, planned }))
  );
}

export function endBreak(job = runningJob()): void {
  const now = Date.now();
  changeRunning(job, shift => closeBreaks(shift, now));
}

/**
 * Extends the current break by `minutes`. If the new end would already be in the past, the minutes count from now.
 * Returns false if there is no current break.
 */
export function extendBreak(minutes: number): boolean {
  if (!onBreak(running())) return false;
  return changeRunning(runningJob(), shift => {
    const pause: Draft<Break> | null | undefined = currentBreak(shift);
    if (!pause) return;
    const sofar = (Date.now() - pause.start) / MINUTE;
    const longer = (pause.planned ?? 0) + minutes;
    pause.planned = longer > sofar ? longer : sofar + minutes;
  });
}

export const deleteShift = (id: string): true => remove('shifts', id);
