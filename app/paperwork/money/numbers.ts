/** Numbers quotes and invoices. A number that has gone out is never proposed again, even if its document is deleted. */
import { amountOf } from '../../core/base/amount';
import { db } from '../../core/store/database';
import type { Booking } from '../../core/store/model';
import type { MoneyKind } from '../document/snapshot';
import { billing, setBilling } from './billing';

const SETTINGS = {
  quote: { prefix: 'quotePrefix', floor: 'nextQuote' },
  invoice: { prefix: 'invoicePrefix', floor: 'nextInvoice' },
} as const;

export function nextNumber(kind: MoneyKind): string {
  const { prefix, floor } = numbering(kind);
  const next = db.bookings.reduce((highest, booking) => {
    const number = booking[kind]?.number ?? '';
    const rest = number.startsWith(prefix) ? number.slice(prefix.length) : '';
    // "INV-12b" counts as 12. "INV-2026-0005" is from when the prefix was "INV-2026-", and doesn't count as 2026.
    const value = /^\D*\d+\D*$/.test(rest) ? parseInt(rest, 10) : NaN;
    return Number.isSafeInteger(value) ? Math.max(highest, value + 1) : highest;
  }, floor);
  return prefix + String(next).padStart(4, '0');
}

/** Raises the lowest number that may be proposed past this one. Numbers of another form, such as "INV-12b", don't count. */
export function markNumberUsed(kind: MoneyKind, number = ''): void {
  const { prefix, floor } = numbering(kind);
  const digits = number.startsWith(prefix) ? number.slice(prefix.length) : '';
  const next = /^\d+$/.test(digits) ? Number(digits) + 1 : NaN;
  if (Number.isSafeInteger(next) && next > floor) setBilling({ [SETTINGS[kind].floor]: next });
}

/** Returns another booking whose document of this kind has the same number. */
export const otherWithNumber = (bookingId: string, kind: MoneyKind, number = ''): Booking | undefined =>
  db.bookings.find(other => other.id !== bookingId && other[kind]?.number === number);

function numbering(kind: MoneyKind): { prefix: string; floor: number } {
  const settings = billing();
  const { prefix, floor } = SETTINGS[kind];
  return { prefix: settings[prefix], floor: Math.max(1, Math.ceil(amountOf(settings[floor]))) };
}
