/** Entry points to the hours panel and form. Both load lazily. */
import type { Shift } from '../../core/store/model';
import { onUse } from '../../core/ui/load';

const panel = onUse('the hours', () => import('./hours-panel'));
const form = onUse('the hours form', () => import('./shift-form'));

/** Opens the hours of one booking, or of all bookings if the id is omitted. */
export const openHoursSheet = async (bookingId?: string | null): Promise<void> =>
  (await panel())?.openHoursSheet(bookingId);

/** Adds hours by hand, or corrects a shift. */
export const editShift = async (shift: Shift | null, bookingId?: string | null): Promise<void> =>
  (await form())?.editShift(shift, bookingId);
