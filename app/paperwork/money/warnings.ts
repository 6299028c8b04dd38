import { todayISO } from '../../core/base/dates';
import { count } from '../../core/base/text';
import type { Booking } from '../../core/store/model';
import { payContext } from '../document/content';
import { hasPay } from '../document/pay-links';
import type { MoneyKind } from '../document/snapshot';
import { settingsLink } from '../../core/ui/place-link';
import { noNameWarning, warningBox } from '../warnings';
import { snapshot } from './client-copy';
import { fmtMoney, isTypedNumber, statusOf } from './figures';
import { otherWithNumber } from './numbers';
import { hasLeftDevice } from './sent-drafts';

/** Returns null if the quote or invoice is ready to go out. */
export function moneyWarnings(booking: Booking, kind: MoneyKind): HTMLElement | null {
  const doc = snapshot(booking, kind);
  // Two devices that were both offline can have proposed the same number.
  const other = !!doc.number && otherWithNumber(booking.id, kind, doc.number);
  const duplicate =
    other && `The ${kind} for “${other.title ?? ''}” has the same number. Change one of them under Edit.`;
  if (statusOf(booking[kind] ?? {}) !== 'Draft') return warningBox(duplicate);

  const lastDay = kind === 'invoice' ? doc.due : doc.until;
  const unpriced = (doc.lines ?? []).filter(({ price }) => !isTypedNumber(price)).length;
  return warningBox(
    hasLeftDevice(booking.id, kind) &&
      `Have you sent this ${kind}? It still counts as a draft until you tap “Mark as sent”${kind === 'invoice' ? ', so it is never overdue' : ''}.`,
    duplicate,
    !!lastDay &&
      lastDay < todayISO() &&
      (kind === 'invoice'
        ? 'The due date has passed, so this invoice will go out overdue. Set a new one under Edit.'
        : 'The “Valid until” date has passed. Set a new one under Edit.'),
    !doc.payee && noNameWarning(kind),
    unpriced > 0 &&
      `${count(unpriced, 'line has', 'lines have')} no price and will go out as ${fmtMoney(0)}. Set prices under Edit.`,
    kind === 'invoice' &&
      !hasPay(doc.pay ?? {}, payContext(doc).code) && [
        'This invoice lists no way to pay. Add one under ',
        settingsLink('Quotes & invoices'),
        '.',
      ],
  );
}
