/*
 * Makes the button that opens a booking's call sheet, with the sheet's state in its label; the
 * state is read once, when the button is made.
 */
import type { Navigate } from '../../bookings/navigation';
import type { Booking } from '../../core/store/model';
import { button } from '../../core/ui/components';
import { sheetState } from './state';

const SUFFIX = { none: '', draft: ' · draft', sent: ' · sent ✅', changed: ' · changed ⚠' };

/** The call sheet's button in the booking's row of tools. */
export const callSheetTool = (booking: Booking, go: Navigate): HTMLElement =>
  button(`📋 Call sheet${SUFFIX[sheetState(booking)]}`, () => go({ view: 'callsheet', id: booking.id }), '', {
    'data-fk': 'tool:callsheet',
  });
