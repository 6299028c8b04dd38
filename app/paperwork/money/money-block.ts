/** The quote and the invoice on the booking's page. */
import type { Navigate } from '../../bookings/navigation';
import type { WorkBlock } from '../../bookings/slots';
import { h, type Child } from '../../core/base/element';
import type { Booking } from '../../core/store/model';
import { button, nameFor } from '../../core/ui/components';
import { facts } from '../../core/ui/facts';
import { KINDS, type MoneyKind } from '../document/snapshot';
import { fmtMoney, isOverdue, MONEY_KINDS, statusOf, totals } from './figures';
import './money.css';

const moneyBlock = (booking: Booking, go: Navigate): HTMLElement =>
  h(
    'section',
    { id: 'bk-money', class: 'bk-money work-part' },
    h('h2', null, 'Money'),
    MONEY_KINDS.map(kind => {
      const verb = booking[kind] ? 'Open' : 'Create';
      return h(
        'div',
        { class: 'money-row' },
        h(
          'div',
          null,
          h('b', null, KINDS[kind].label),
          h('p', { class: 'muted small' }, state(booking, kind)),
        ),
        button(verb, () => go({ view: 'money', id: booking.id, kind }), 'small', {
          'data-fk': `money:${kind}`,
          'aria-label': nameFor(verb, KINDS[kind].label),
        }),
      );
    }),
  );

export const moneyWork: WorkBlock = {
  render: moneyBlock,
  summary(booking) {
    const { quote, invoice } = booking;
    const unpaid = invoice?.status === 'Sent' && (isOverdue(booking) ? 'overdue' : 'unpaid');
    return [
      quote ? `Quote ${fmtMoney(totals(quote, 'quote').total)} ${statusOf(quote).toLowerCase()}` : 'No quote',
      invoice
        ? `Invoice ${fmtMoney(totals(invoice).total)} ${unpaid || statusOf(invoice).toLowerCase()}`
        : 'No invoice',
    ];
  },
};

function state(booking: Booking, kind: MoneyKind): Child {
  const doc = booking[kind];
  if (!doc) return 'none yet';
  const isInvoice = kind === 'invoice';
  const { total, paid, balance } = totals(doc, kind);
  return facts(
    doc.number,
    statusOf(doc),
    isInvoice && isOverdue(booking) && 'overdue',
    fmtMoney(total),
    isInvoice && !['Paid', 'Void'].includes(statusOf(doc)) && paid > 0 && `${fmtMoney(balance)} due`,
  );
}
