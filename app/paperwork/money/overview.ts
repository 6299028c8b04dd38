/** The sums across all bookings, and the spreadsheet of invoices. */
import { csvCell, csvFile, csvText } from '../../core/base/csv';
import { amountOf } from '../../core/base/amount';
import { compare } from '../../core/base/text';
import type { Booking, MoneyDocument } from '../../core/store/model';
import { r2 } from '../document/calc';
import { amountStr } from '../document/pay-links';
import { billedName } from './client-copy';
import { HALF_CENT, isOverdue, totals } from './figures';
import { paidOn } from './paid';

export interface MoneySums {
  unpaid: number;
  overdue: number;
  /** Quotes that await an answer, tax included. */
  quoted: number;
  paid: number;
}

const HEADER = [
  'Number',
  'Date',
  'Due',
  'Client',
  'Project',
  'Subtotal',
  'Tax',
  'Total',
  'Paid',
  'Balance',
  'Status',
  'Paid on',
];

export function moneySums(bookings: readonly Booking[], year: string): MoneySums {
  // Each figure is rounded as its own document shows it, so the sum can be checked by hand.
  const sum = (figure: (booking: Booking) => number): number =>
    r2(bookings.reduce((total, booking) => total + r2(figure(booking)), 0));
  return {
    unpaid: sum(({ invoice }) => (invoice?.status === 'Sent' ? totals(invoice).balance : 0)),
    overdue: sum(booking => (isOverdue(booking) ? totals(booking.invoice).balance : 0)),
    quoted: sum(({ quote }) => (quote?.status === 'Sent' ? totals(quote, 'quote').total : 0)),
    paid: sum(({ invoice }) => (invoice ? paidIn(year, invoice) : 0)),
  };
}

export function invoicesCsv(bookings: readonly Booking[]): string {
  const rows = bookings
    .flatMap(booking => (booking.invoice ? [{ booking, invoice: booking.invoice }] : []))
    .sort((a, b) => compare(a.invoice.number ?? '', b.invoice.number ?? ''))
    .map(({ booking, invoice }) => {
      const { subtotal, tax, total, paid, balance } = totals(invoice);
      return [
        // The dates count as text too: in an imported copy they can hold anything.
        ...[invoice.number, invoice.date, invoice.due, billedName(booking), booking.title].map(csvText),
        ...[subtotal, tax, total, paid, balance].map(amountStr).map(csvCell),
        csvText(invoice.status),
        csvCell(paidOn(invoice)),
      ];
    });
  return csvFile([HEADER.map(csvCell), ...rows]);
}

/** A deposit has no date of its own, so it takes the invoice's. What was only marked as paid counts on that day. */
function paidIn(year: string, invoice: MoneyDocument): number {
  const { total, deposit, received } = totals(invoice);
  const rest = invoice.status === 'Paid' ? total - deposit - received : 0;
  return [
    ...(invoice.payments ?? []),
    { date: invoice.date, amount: Math.max(0, deposit) },
    { date: paidOn(invoice) || invoice.date, amount: rest > HALF_CENT ? rest : 0 },
  ]
    .filter(({ date }) => date?.startsWith(year))
    .reduce((sum, { amount }) => sum + amountOf(amount), 0);
}
