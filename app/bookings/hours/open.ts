/** The ways to the hours, whose panel and form are fetched when they are first opened. */
import type { Shift } from '../../core/store/model';
import { onUse } from '../../core/ui/load';

const panel = onUse('the hours', () => import('./hours-panel'));
const form = onUse('the hours form', () => import('./shift-form'));

/** The hours of a booking, or of everything. */
export const openHoursSheet = async (bookingId?: string | null): Promise<void> =>
  (await panel())?.openHoursSheet(bookingId);

/** Adds hours by hand, or corrects a shift. */
export const editShift = async (shift: Shift | null, bookingId?: string | null): Promise<void> =>
  (await form())?.editShift(shift, bookingId);
