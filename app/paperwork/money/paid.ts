/** Keeps an invoice's "Paid" status in line with what was really paid. */
import { ymd } from '../../core/base/dates';
import { uid } from '../../core/base/text';
import type { MoneyDocument, Payment } from '../../core/store/model';
import { r2 } from '../document/calc';
import { HALF_CENT, totals } from './figures';

export function withPayment(invoice: MoneyDocument, payment: Omit<Payment, 'id'>): MoneyDocument {
  const id = uid();
  return {
    ...invoice,
    payments: [...(invoice.payments ?? []), { id, ...payment }],
    paymentIds: [...(invoice.paymentIds ?? []), id],
  };
}

/**
 * Returns the day on which an invoice was paid in full, or ''. If its payments cover it, that is the last payment's date:
 * `paidAt` is a moment, which can be on another day, and in another year, where the user has travelled since.
 */
export function paidOn(invoice: MoneyDocument): string {
  if (!invoice.paidAt) return '';
  const { total, deposit, received } = totals(invoice);
  const dates = (invoice.payments ?? []).map(({ date }) => date ?? '').sort();
  return (deposit + received > total - HALF_CENT && dates.at(-1)) || ymd(invoice.paidAt);
}

/** Reopens a paid invoice whose total has risen above what was paid. */
export function reopenedIfShort(invoice: MoneyDocument, stored: MoneyDocument | null): MoneyDocument {
  if (stored?.status !== 'Paid' || invoice.status !== 'Paid') return invoice;
  const { total, deposit, received } = totals(invoice);
  const isShort = total - Math.max(totals(stored).paid, deposit + received) > HALF_CENT;
  return isShort ? reopened(invoice, stored) : invoice;
}

/**
 * Sets a changed invoice back from "Paid" to "Sent". "Paid in full" records no payment, so the amount that was open then
 * becomes one: otherwise the client would be asked for it again.
 * @param stored the invoice as it was while paid
 */
export function reopened(invoice: MoneyDocument, stored: MoneyDocument): MoneyDocument {
  const open: MoneyDocument = { ...invoice, status: 'Sent' };
  const { paid, deposit, received } = totals(stored);
  const amount = r2(paid - deposit - received);
  const date = paidOn(stored) || (stored.date ?? '');
  return amount > 0 ? withPayment(open, { date, amount, method: '', note: '' }) : open;
}
