/** Opens the page that a tutorial explains. */
import { nextUp } from '../../bookings/calendar/calendar';
import { go, openBooking, showMonth, type View } from '../../bookings/navigation';
import { todayISO } from '../../core/base/dates';
import { db } from '../../core/store/database';
import type { Booking } from '../../core/store/model';
import { byDate } from '../../core/store/queries';
import '../../core/ui/hooks';
import { toast } from '../../core/ui/messages';
import { newestLogsFirst } from '../../tcnotes/new-log';
import { openedLog, switchLog } from '../../tcnotes/state';
import { TUTORIALS } from './catalogue';
import type { TutorialKey } from './tutorial';

const VIEWS: Partial<Record<TutorialKey, View>> = {
  booking: 'booking',
  callsheet: 'callsheet',
  money: 'money',
  strips: 'strips',
};

/** @returns false if the page can't be opened. The user has then been told why. */
export async function reach(key: TutorialKey): Promise<boolean> {
  const { page } = TUTORIALS[key];
  if (page) {
    await window.huvoGo?.(page);
    // A section that can't be loaded has said so.
    if (!document.querySelector(`#page > [data-section="${page}"]`)) return false;
  }
  if (key === 'tcnotes' && openedLog()) switchLog(null);
  if (key === 'tclog') return reachLog();
  if (key === 'bookings') showMonth();
  if (key === 'day') go({ view: 'day', day: todayISO() });
  const view = VIEWS[key];
  return !view || reachBooking(view);
}

function reachLog(): boolean {
  if (openedLog()) return true;
  const [log] = newestLogsFirst(db.logs);
  if (log) switchLog(log.id, 'notes');
  else
    toast('Create a log first with + New log, then open the menu and tap Tutorial for this page inside it.');
  return !!log;
}

/** Opens the next booking, or the last one if none is coming up. */
function reachBooking(view: View): boolean {
  const coming = nextUp(db.bookings, todayISO(), Infinity).map(({ booking }) => booking);
  const all = [...coming, ...[...db.bookings].sort(byDate).reverse()];
  // The tutorial explains a quote or an invoice, so look for one. This must not make one.
  const isShown = (booking: Booking): boolean => view !== 'money' || !!(booking.quote ?? booking.invoice);
  const booking = all.find(isShown) ?? all[0];
  if (!booking) {
    showMonth();
    toast('Add a booking first, then open this tutorial from the booking.');
    return false;
  }
  return openBooking(booking.id, { view, kind: booking.invoice && !booking.quote ? 'invoice' : 'quote' });
}
