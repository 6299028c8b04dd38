/** Warnings shown above a quote or invoice: a duplicate number, no sender name, or no way to pay. */
import type { Booking } from '../../core/store/model';
import { hasPay } from '../document/pay-links';
import type { MoneyKind } from '../document/snapshot';
import { snapshot } from './client-copy';
import { statusOf } from './figures';
import { otherWithNumber } from './numbers';

export function warningsFor(booking: Booking, kind: MoneyKind): string[] {
  const doc = snapshot(booking, kind);
  const isDraft = statusOf(booking[kind] ?? {}) === 'Draft';
  // Two devices that were both offline can have proposed the same number.
  const other = !!doc.number && otherWithNumber(booking.id, kind, doc.number);
  return [
    other && `The ${kind} for “${other.title ?? ''}” has the same number. Change one of them under Edit.`,
    isDraft &&
      !doc.payee &&
      `Your name isn’t on this ${kind} yet. Add it under Settings → General → Profile.`,
    isDraft &&
      kind === 'invoice' &&
      !hasPay(doc.pay ?? {}) &&
      'This invoice lists no way to pay. Add one under Settings → Work & billing → Quotes & invoices.',
  ].filter(warning => typeof warning === 'string');
}
