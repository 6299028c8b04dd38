import { count } from '../../core/base/text';
import { db } from '../../core/store/database';
import { lsGet, lsSet } from '../../core/store/device';
import { time } from '../../core/store/shape';
import { remind } from '../../core/ui/messages';
import { fmtMoney, isOverdue, totals } from './figures';

const NUDGED_AT = 'huvo-money-nudge';
const REMIND_EVERY = 24 * 3_600_000;
const DELAY = 3500;

/** Reminds the user of overdue invoices, at most once in 24 hours. */
export function moneyNudge(): void {
  const overdue = db.bookings.filter(booking => !booking.practice && isOverdue(booking));
  if (!overdue.length || Date.now() - time(lsGet(NUDGED_AT)) < REMIND_EVERY) return;
  lsSet(NUDGED_AT, String(Date.now()));
  const owed = overdue.reduce((sum, { invoice }) => sum + totals(invoice).balance, 0);
  remind(
    `${count(overdue.length, 'invoice is', 'invoices are')} overdue (${fmtMoney(owed)}). Bookings → Money → Send a reminder.`,
    DELAY,
  );
}
