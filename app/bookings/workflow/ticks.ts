/** Changes a booking's ticks, custom checklist lines and stage. */
import { uid } from '../../core/base/text';
import { changeRecord } from '../../core/store/database';
import type { Booking, Draft } from '../../core/store/model';
import type { BookingRef } from '../lists/lines';
import { hasCarriedTick, linesOf } from './checklists';
import type { Stage } from './stages';

/** Migrates older data in which lines with the same slug shared a tick, and returns the booking's ticks. */
function ownTicks(booking: Draft<Booking>): Record<string, number> {
  const checks = (booking.checks ??= {});
  if (booking.ticksOwn) return checks;
  const carried = Object.values(linesOf(booking.type))
    .flat()
    .filter(line => hasCarriedTick(booking, line));
  for (const { id, plain } of carried) checks[id] = checks[plain] ?? Date.now();
  booking.ticksOwn = 1;
  return checks;
}

export const setChecks = (booking: BookingRef, ids: string[], done: boolean): boolean =>
  changeRecord('bookings', booking.id, stored => {
    const checks = ownTicks(stored);
    for (const id of ids)
      if (done) checks[id] = Date.now();
      else delete checks[id];
  });

/** Returns false if the booking was deleted. The store has then already reported that to the user. */
export const setCheck = (booking: BookingRef, id: string, done: boolean): boolean =>
  setChecks(booking, [id], done);

export const setStage = (booking: BookingRef, stage: Stage): boolean =>
  changeRecord('bookings', booking.id, stored => {
    stored.status = stage;
    delete stored.archiveAsked;
  });

export const addCustomItem = (booking: BookingRef, stage: Stage, text: string): boolean =>
  changeRecord('bookings', booking.id, stored => {
    stored.extraChecks = [...(stored.extraChecks ?? []), { id: `x:${uid()}`, stage, text }];
  });

export const removeCustomItem = (booking: BookingRef, id: string): boolean =>
  changeRecord('bookings', booking.id, stored => {
    stored.extraChecks = (stored.extraChecks ?? []).filter(extra => extra.id !== id);
    delete stored.checks?.[id];
  });
