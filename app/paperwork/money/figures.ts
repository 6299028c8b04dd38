/** Reads a booking's quote or invoice and its sums. Every money view goes through these. */
import { todayISO } from '../../core/base/dates';
import type { Booking, MoneyDocument, MoneyLine } from '../../core/store/model';
import { currency } from '../../core/store/queries';
import { fmt } from '../document/format';
import type { MoneyKind } from '../document/snapshot';
import { totals } from './totals';

export { HALF_CENT, statusOf, totals } from './totals';

export type Doc = MoneyDocument & { readonly lines: readonly MoneyLine[] };

export const MONEY_KINDS: readonly MoneyKind[] = ['quote', 'invoice'];

export function docOf(booking: Booking | undefined, kind: MoneyKind): Doc | null {
  const doc = booking?.[kind];
  return doc ? { ...doc, lines: doc.lines ?? [] } : null;
}

export const isOverdue = ({ invoice }: Booking): boolean =>
  invoice?.status === 'Sent' && !!invoice.due && invoice.due < todayISO() && totals(invoice).balance > 0;

/** "-$1,234.50", with the profile's currency sign. */
export const fmtMoney = (amount: unknown): string => fmt(amount, currency());

/** Whether a typed value holds a number. Unlike `Number`, it doesn't take an empty input for 0. */
export const isTypedNumber = (value: unknown): boolean =>
  value != null && value !== '' && Number.isFinite(Number(value));
