/** The clock itself: shifts and breaks start and stop on what is stored, so that every window and device goes on from there. */
import { ymd } from '../../core/base/dates';
import { byId, changeRecord, db, upsert } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import type { Break, Draft, Shift } from '../../core/store/model';
import { currentBreak, MINUTE, onBreak } from './shifts';

/** The shift that the clock runs on. Two devices can each have started one before they met: it is the first then. */
export const running = (): Shift | null => db.shifts.find(({ end }) => end == null) ?? null;

function closeBreaks(shift: Draft<Shift>, at: number): void {
  for (const pause of shift.breaks) pause.end ??= at;
}

/** Starts the clock. Gives false where it runs already. */
export function startShift(bookingId: string | null, kind: 'shoot' | 'edit' = 'shoot'): boolean {
  if (running()) return false;
  const now = Date.now();
  return upsert('shifts', { bookingId, kind, date: ymd(now), start: now, end: null, breaks: [] });
}

/** Stops the clock, and the break with it. Gives the shift as it is stored then, or null where nothing ran. */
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

/** Starts a break of so many minutes. Gives false where nothing runs, or a break does. */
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
 * Gives the break that is on so many more minutes. Where it would be over even then, they count from now.
 * @returns whether there was a break to make longer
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
