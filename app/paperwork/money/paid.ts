/** Keeps an invoice's "Paid" status in line with what was really paid. */
import { ymd } from '../../core/base/dates';
import { uid } from '../../core/base/text';
import type { MoneyDocument, Payment } from '../../core/store/model';
import { r2 } from '../document/calc';
import { HALF_CENT, statusOf, totals } from './totals';

export function withPayment(invoice: MoneyDocument, payment: Omit<Payment, 'id'>, id = uid()): MoneyDocument {
  return {
    ...invoice,
    payments: [...(invoice.payments ?? []), { id, ...payment }],
    paymentIds: [...(invoice.paymentIds ?? []), id],
  };
}

/**
 * Returns the day on which an invoice was paid in full, or ''. If its payments cover it, that is the last payment's
 * date: `paidAt` is a moment, which can be on another day, and in another year, where the user has travelled since.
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
  const open: MoneyDocument = { ...invoice, status: 'Sent', paidAt: null };
  const { paid, deposit, received } = totals(stored);
  const amount = r2(paid - deposit - received);
  const date = paidOn(stored) || (stored.date ?? '');
  if (amount <= 0) return open;
  // Every device that reopens the invoice records the same payment.
  return withPayment(open, { date, amount, method: '', note: '' }, `paid-${stored.paidAt ?? date}`);
}

/** Brings the status of an invoice in line with its payments, after it was merged from these versions. */
export function settledAfterMerge(invoice: MoneyDocument, versions: MoneyDocument[]): MoneyDocument {
  const paid = versions.find(({ status }) => status === 'Paid');
  if (invoice.status === 'Paid' && paid) {
    const { paid: sum, deposit, received } = totals(paid);
    const isShort = openAmount(invoice) - (sum - deposit - received) > HALF_CENT;
    return isShort ? reopened(invoice, paid) : invoice;
  }
  const isSettled = (doc: MoneyDocument): boolean =>
    ['Draft', 'Sent'].includes(statusOf(doc)) && totals(doc).total > 0 && openAmount(doc) <= HALF_CENT;
  // If one version was covered by its payments already, the user has chosen not to mark it as paid.
  if (!isSettled(invoice) || versions.some(isSettled)) return invoice;
  return { ...invoice, status: 'Paid', paidAt: paid?.paidAt ?? lastPaymentAt(invoice) };
}

/** What is left to pay, whatever the status says. */
export const openAmount = (invoice: MoneyDocument): number => totals({ ...invoice, status: 'Sent' }).balance;

function lastPaymentAt({ payments = [], updatedAt }: MoneyDocument): number | undefined {
  const last = payments
    .map(({ date = '' }) => date)
    .sort()
    .at(-1);
  // Noon UTC, because local time would give each device a different result.
  return Date.parse(`${last}T12:00Z`) || updatedAt;
}
