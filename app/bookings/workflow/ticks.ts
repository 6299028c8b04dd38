/** Moving a booking on: its ticks, its own checklist lines and its stage. */
import { uid } from '../../core/base/text';
import { changeRecord } from '../../core/store/database';
import type { Booking, Draft } from '../../core/store/model';
import type { Which } from '../lists/lines';
import { hasCarriedTick, linesOf } from './checklists';
import type { Stage } from './stages';

/** Gives each line a tick of its own, where it shared one with another line until now. */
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

export const setChecks = (booking: Which, ids: string[], done: boolean): boolean =>
  changeRecord('bookings', booking.id, stored => {
    const checks = ownTicks(stored);
    for (const id of ids)
      if (done) checks[id] = Date.now();
      else delete checks[id];
  });

/** @returns false when the booking has gone: the person has been told */
export const setCheck = (booking: Which, id: string, done: boolean): boolean =>
  setChecks(booking, [id], done);

export const setStage = (booking: Which, stage: Stage): boolean =>
  changeRecord('bookings', booking.id, stored => {
    stored.status = stage;
    delete stored.archiveAsked;
  });

export const addCustomItem = (booking: Which, stage: Stage, text: string): boolean =>
  changeRecord('bookings', booking.id, stored => {
    stored.extraChecks = [...(stored.extraChecks ?? []), { id: `x:${uid()}`, stage, text }];
  });

export const removeCustomItem = (booking: Which, id: string): boolean =>
  changeRecord('bookings', booking.id, stored => {
    stored.extraChecks = (stored.extraChecks ?? []).filter(extra => extra.id !== id);
    delete stored.checks?.[id];
  });
