/** Records and removes an invoice's payments. The invoice's status follows them. */
import { fmtShort, parseISO, todayISO } from '../../core/base/dates';
import { h } from '../../core/base/element';
import { amountOf } from '../../core/base/amount';
import { byId } from '../../core/store/database';
import type { Booking, MoneyDocument, Payment } from '../../core/store/model';
import { currency } from '../../core/store/queries';
import { nameFor } from '../../core/ui/components';
import { block, rowList, rowNote } from '../../core/ui/block';
import { facts } from '../../core/ui/facts';
import { openForm } from '../../core/ui/form/form';
import { toast } from '../../core/ui/messages';
import { removeIcon } from '../../core/ui/remove-icon';
import { r2 } from '../document/calc';
import { amountStr } from '../document/pay-links';
import { fmtMoney, HALF_CENT, statusOf, totals } from './figures';
import { methodLabel, methodNames } from './payment-methods';
import { openAmount, reopened, withPayment } from './paid';
import { saveDoc, storedDoc } from './save';

type TypedPayment = Required<Omit<Payment, 'id'>>;

export function recordPayment({ id }: Booking): void {
  const invoice = byId('bookings', id)?.invoice;
  if (!invoice) return;
  const { balance } = totals(invoice);
  openForm<TypedPayment>({
    title: `Payment on ${invoice.number ?? ''}`,
    saveLabel: 'Record',
    fields: [
      { key: 'date', label: 'Date received', type: 'date', required: true },
      {
        key: 'amount',
        label: `Amount (${currency().trim()})`,
        type: 'number',
        min: 0.01,
        step: 'any',
        required: true,
        hint: balance > 0 ? `Balance due ${fmtMoney(balance)}` : 'Nothing outstanding',
      },
      { key: 'method', label: 'How it arrived', type: 'select', options: methodNames() },
      { key: 'note', label: 'Reference / note' },
    ],
    values: { date: todayISO(), amount: balance > 0 ? amountStr(balance) : '' },
    question({ amount }) {
      const stored = byId('bookings', id)?.invoice;
      const left = stored && leftToPay(stored);
      if (left === undefined || amountOf(amount) - left <= HALF_CENT) return false;
      return `${left ? `Only ${fmtMoney(left)} is due` : 'Nothing is due any more'}. Record ${fmtMoney(amount)} anyway?`;
    },
    onSave(typed) {
      if (!storedDoc(id, 'invoice')) return false;
      addPayment(id, typed);
      // Once everything is paid, the button that opened this form is gone. The focus then goes to the line that shows
      // the result, because beside the button are others that one more Enter would press.
      if (!leftToPay(byId('bookings', id)?.invoice ?? {}))
        document.querySelector<HTMLElement>('[data-fk="m-status"]')?.focus({ preventScroll: true });
    },
  });
}

/** Appends to the payments as they are stored now, so one recorded elsewhere while the form was open stays. */
export function addPayment(bookingId: string, { date, amount: typed, method, note }: TypedPayment): void {
  const amount = r2(amountOf(typed));
  if (amount <= 0) return toast('Enter the amount received');
  const stored = storedDoc(bookingId, 'invoice');
  if (!stored) return;
  const invoice = withPayment(stored, { date, amount, method, note });
  const left = leftToPay(invoice);
  const state = left
    ? { status: statusOf(stored) === 'Draft' ? 'Sent' : stored.status }
    : { status: 'Paid', paidAt: parseISO(date).getTime() };
  if (saveDoc(bookingId, 'invoice', { ...invoice, ...state }))
    toast(left ? `Payment recorded · balance ${fmtMoney(left)}` : 'Paid in full 🎉');
}

export function removePayment({ id }: Booking, paymentId: string): void {
  const stored = storedDoc(id, 'invoice');
  if (!stored) return;
  const invoice = {
    ...stored,
    payments: (stored.payments ?? []).filter(payment => payment.id !== paymentId),
  };
  const isShort = stored.status === 'Paid' && leftToPay(invoice) > 0;
  if (saveDoc(id, 'invoice', isShort ? reopened(invoice, stored) : invoice)) toast('Payment removed');
}

/** Returns null if the invoice has no payments. */
export function paymentList(booking: Booking): HTMLElement | null {
  const payments = booking.invoice?.payments ?? [];
  if (!payments.length) return null;
  const { paid, total, balance } = totals(booking.invoice);
  return block(
    { title: 'Payments received', class: 'pay-list' },
    rowList(payments.map(payment => paymentRow(booking, payment))),
    rowNote(facts(`Paid ${fmtMoney(paid)} of ${fmtMoney(total)}`, `balance ${fmtMoney(balance)}`)),
  );
}

const paymentRow = (booking: Booking, { id, amount, date, method, note }: Payment): HTMLElement =>
  h(
    'div',
    { class: 'money-row' },
    h(
      'div',
      null,
      h('b', null, fmtMoney(amount)),
      h('p', { class: 'muted small' }, facts(date && fmtShort(date), methodLabel(method), note)),
    ),
    removeIcon(
      nameFor('Remove payment', fmtMoney(amount)),
      () => removePayment(booking, id),
      { list: 'payments', question: 'Remove this payment?' },
      { 'data-fk': `payment:${id}` },
    ),
  );

/** An invoice marked "Paid" counts as paid in full, which would hide what is really left. */
function leftToPay(invoice: MoneyDocument): number {
  const open = openAmount(invoice);
  return open > HALF_CENT ? open : 0;
}
