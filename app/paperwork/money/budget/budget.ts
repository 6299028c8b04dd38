/** A job's private cost plan. No document, call sheet or link carries it. */
import { rentalsOf } from '../../../bookings/lists/lines';
import { csvCell, csvFile, csvText } from '../../../core/base/csv';
import { amountOf } from '../../../core/base/amount';
import { groupBy, uid } from '../../../core/base/text';
import { byId, changePart } from '../../../core/store/database';
import type { Booking, BudgetLine, TypedNumber } from '../../../core/store/model';
import { r2 } from '../../document/calc';
import { costOf, peopleCosts } from '../costs';
import { isTypedNumber, totals } from '../figures';

export interface Category {
  cat: string;
  lines: BudgetLine[];
  est: number;
  spent: number;
}

export interface BudgetTotals {
  lines: readonly BudgetLine[];
  est: number;
  spent: number;
  /** The actual costs where they are known, and the estimates elsewhere. */
  forecast: number;
  /** The estimates of the lines that have no actual cost yet. */
  toPay: number;
  byCat: Category[];
  /** The quote's subtotal before tax. Null without a quote. */
  quoted: number | null;
  margin: number | null;
}

export const BUDGET_CATS = [
  'Crew',
  'Cast & talent',
  'Equipment hire',
  'Locations & permits',
  'Travel & transport',
  'Accommodation',
  'Catering',
  'Art, props & wardrobe',
  'Hair & make-up',
  'Post-production',
  'Music & licences',
  'Insurance',
  'Marketing & distribution',
  'Contingency',
  'Other',
];

export const BUDGET_UNITS = ['item', 'day', 'half day', 'hour', 'week', 'person', 'night', 'km', 'mile'];

const CSV_HEADER = [
  'Category',
  'What it is',
  'Quantity',
  'Per',
  'Cost each',
  'Estimate',
  'Actual',
  'Paid to',
];

/** Rounded to cents, so that the lines shown add up to the sums shown. */
export const estimateOf = ({ qty, rate }: BudgetLine): number => r2(amountOf(qty) * amountOf(rate));

export const hasActual = ({ actual }: BudgetLine): boolean => isTypedNumber(actual);

/** "1 half day", "3 people". */
export function quantityText({ qty, unit }: BudgetLine): string {
  const one = unit || 'item';
  const many = one === 'person' ? 'people' : one === 'km' ? one : `${one}s`;
  return `${amountOf(qty)} ${amountOf(qty) === 1 ? one : many}`;
}

export function budgetTotals({ budget, quote }: Booking): BudgetTotals {
  const lines = budget?.lines ?? [];
  const filed = groupBy(lines, ({ cat = '' }) => (BUDGET_CATS.includes(cat) ? cat : 'Other'));
  const { est, spent } = sumsOf(lines);
  const toPay = sumsOf(lines.filter(line => !hasActual(line))).est;
  const forecast = r2(spent + toPay);
  const quoted = quote ? totals(quote, 'quote').subtotal : null;
  return {
    lines,
    est,
    spent,
    forecast,
    toPay,
    byCat: BUDGET_CATS.flatMap(cat => {
      const lines = filed.get(cat);
      return lines ? [{ cat, lines, ...sumsOf(lines) }] : [];
    }),
    quoted,
    margin: quoted === null ? null : r2(quoted - forecast),
  };
}

/** Adds the booking's costs that the budget doesn't have and the user hasn't deleted. Returns how many. */
export function fillBudget({ id }: Booking): number {
  const booking = byId('bookings', id);
  if (!booking) return 0;
  const { lines = [], skip = [] } = booking.budget ?? {};
  const known = new Set([...lines.map(({ src }) => src), ...skip]);
  const added = proposals(booking)
    .filter(({ src }) => !known.has(src))
    .map(line => ({ ...line, id: uid(), actual: '', supplier: '' }));
  if (added.length) changePart(id, 'budget', budget => ({ ...budget, lines: [...lines, ...added] }));
  return added.length;
}

export function budgetCsv(booking: Booking): string {
  const { byCat, est, spent } = budgetTotals(booking);
  const cents = (amount: unknown): string => r2(amountOf(amount)).toFixed(2);
  // An imported copy can hold any text in place of a number, including a formula.
  const typed = (value: TypedNumber | undefined): string =>
    isTypedNumber(value) ? csvCell(value) : csvText(value);
  const rows = byCat.flatMap(({ cat, lines }) =>
    lines.map(line => [
      csvText(cat),
      csvText(line.desc),
      typed(line.qty),
      csvText(line.unit),
      typed(line.rate),
      csvCell(cents(estimateOf(line))),
      csvCell(hasActual(line) ? cents(line.actual) : ''),
      csvText(line.supplier),
    ]),
  );
  const total = ['Total', '', '', '', '', cents(est), cents(spent), ''];
  return csvFile([CSV_HEADER.map(csvCell), ...rows, total.map(csvCell)]);
}

const sumsOf = (lines: readonly BudgetLine[]): { est: number; spent: number } => ({
  est: r2(lines.reduce((sum, line) => sum + estimateOf(line), 0)),
  spent: r2(lines.reduce((sum, { actual }) => sum + r2(amountOf(actual)), 0)),
});

function proposals(booking: Booking): Omit<BudgetLine, 'id'>[] {
  const joined = (separator: string, ...parts: (string | false | undefined)[]): string =>
    parts.filter(Boolean).join(separator);
  return [
    ...peopleCosts(booking).map(({ src, name, hired, qty, unit, rate }) => ({
      cat: 'Crew',
      desc: joined(' — ', name, joined(', ', hired && 'hired', unit === 'hour' && 'check the hours')),
      qty,
      unit,
      rate,
      src,
    })),
    ...rentalsOf(booking).map(({ id, item, from, cost }) => ({
      cat: 'Equipment hire',
      desc: joined(' — ', item, from),
      qty: 1,
      unit: 'item',
      rate: costOf(cost),
      src: `hire:${id}`,
    })),
    ...(booking.licences ?? []).map(({ id, kind, title, cost }) => ({
      cat: 'Music & licences',
      desc: joined(': ', kind, title),
      qty: 1,
      unit: 'item',
      rate: costOf(cost),
      src: `lic:${id}`,
    })),
  ];
}
