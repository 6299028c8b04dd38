/** Reads a booking's quote or invoice and its sums. Every money view goes through these. */
import { todayISO } from '../../core/base/dates';
import type { Booking, MoneyDocument, MoneyLine } from '../../core/store/model';
import { currency } from '../../core/store/queries';
import { calc, type Figures } from '../document/calc';
import { fmt } from '../document/format';
import type { MoneyKind } from '../document/snapshot';

export type Doc = MoneyDocument & { readonly lines: readonly MoneyLine[] };

export const MONEY_KINDS: readonly MoneyKind[] = ['quote', 'invoice'];

/** A difference of this size or less is a rounding remainder, not money. */
export const HALF_CENT = 0.005;

export function docOf(booking: Booking | undefined, kind: MoneyKind): Doc | null {
  const doc = booking?.[kind];
  return doc ? { ...doc, lines: doc.lines ?? [] } : null;
}

export const statusOf = (doc: MoneyDocument): string => doc.status || 'Draft';

export const totals = (doc: MoneyDocument | null | undefined, kind: MoneyKind = 'invoice'): Figures =>
  calc({ ...doc, kind });

export const isOverdue = ({ invoice }: Booking): boolean =>
  invoice?.status === 'Sent' && !!invoice.due && invoice.due < todayISO() && totals(invoice).balance > 0;

/** "-$1,234.50", with the profile's currency sign. */
export const fmtMoney = (amount: unknown): string => fmt(amount, currency());

/** Whether a typed value holds a number. Unlike `Number`, it doesn't take an empty input for 0. */
export const isGiven = (value: unknown): boolean =>
  value != null && value !== '' && Number.isFinite(Number(value));
