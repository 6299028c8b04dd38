/** Starts and stops shifts and breaks. The clock's state lives in the store, so all windows and devices share it. */
import { ymd } from '../../core/base/dates';
import { byId, changeRecord, db, upsert } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import type { Break, Draft, Shift } from '../../core/store/model';
import { currentBreak, MINUTE, onBreak } from './shifts';

/** Returns the running shift. If two devices each started one before syncing, it returns the first. */
export const running = (): Shift | null => db.shifts.find(({ end }) => end == null) ?? null;

function closeBreaks(shift: Draft<Shift>, at: number): void {
  for (const pause of shift.breaks) pause.end ??= at;
}

/** Starts the clock. Returns false if it is already running. */
export function startShift(bookingId: string | null, kind: 'shoot' | 'edit' = 'shoot'): boolean {
  if (running()) return false;
  const now = Date.now();
  return upsert('shifts', { bookingId, kind, date: ymd(now), start: now, end: null, breaks: [] });
}

/** Stops the clock and any open break. Returns the stored shift, or null if none was running. */
export function stopShift(): Shift | null {
  const id = running()?.id;
  if (!id) return null;
  changeRecord('shifts', id, shift => {
    const now = Date.now();
    closeBreaks(shift, now);
    shift.end = now;
  });
  return byId('shifts', id) ?? null;
}

/** Starts a break of `planned` minutes. Returns false if no shift is running or a break is already open. */
export function startBreak(planned: number): boolean {
  const shift = running();
  if (!shift || onBreak(shift)) return false;
  return changeRecord(
    'shifts',
    shift.id,
    its => void its.breaks.push({ start: Date.now(), end: null, planned }),
  );
}

export function endBreak(): void {
  const shift = running();
  if (shift) changeRecord('shifts', shift.id, its => closeBreaks(its, Date.now()));
}

/**
 * Extends the current break by `minutes`. If the new end would already be in the past, the minutes count from now.
 * Returns false if there is no current break.
 */
export function extendBreak(minutes: number): boolean {
  const shift = running();
  if (!shift || !onBreak(shift)) return false;
  return changeRecord('shifts', shift.id, its => {
    const pause: Draft<Break> | null | undefined = currentBreak(its);
    if (!pause) return;
    const sofar = (Date.now() - pause.start) / MINUTE;
    const longer = (pause.planned ?? 0) + minutes;
    pause.planned = longer > sofar ? longer : sofar + minutes;
  });
}

export const deleteShift = (id: string): true => remove('shifts', id);
