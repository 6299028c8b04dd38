/** Turns one row into an incoming item. A value that can't be used is reported and left out; the row is kept. */
import { todayISO } from '../../../core/base/dates';
import type { Draft } from '../../../core/store/model';
import type { Row } from '../../../formats/table';
import type { ColumnReader } from './columns';
import { CAPS, withoutSerialLabel, type IncomingItem } from './incoming';
import { parseMonths, parseQty } from './read-numbers';
import { DATE_TARGETS, type MONEY_TARGETS, type Target } from './targets';

export interface RowReport {
  problem(text: string): void;
  /** Called with each money cell that was read, so that the list's currency can be worked out. */
  money(cell: string): void;
}

const MAX_VALUE = 1_000_000_000;
const MAX_MONTHS = 600;

const SHORT_TEXTS = [
  ['serial', 'the serial number is'],
  ['location', 'the place is'],
  ['firmware', 'the firmware version is'],
] as const;

const DATE_NAMES = { purchased: 'purchase date', warranty: 'warranty date', lastService: 'last service' };

/** Reads everything but the category, which also depends on the rows above. */
export function readItem(
  row: Row,
  fullName: string,
  columns: ColumnReader,
  report: RowReport,
): Draft<IncomingItem> {
  const text = (target: Target): string => columns.text(row, target);
  const quoted = (target: Target): string => `“${text(target).slice(0, 40)}”`;
  const capped = (whole: string, cap: number, subject: string): string => {
    if (whole.length > cap) report.problem(`${subject} shortened to ${cap} characters`);
    return whole.slice(0, cap).trim();
  };
  const money = (target: (typeof MONEY_TARGETS)[number]): number | undefined => {
    const amount = columns.amount(row, target);
    if (amount === '') return undefined;
    if (amount >= 0 && amount <= MAX_VALUE) {
      report.money(text(target));
      if (amount && columns.isMerged(row, target))
        report.problem(`${quoted(target)} is one cell for several rows, and is used for each of them`);
      return amount;
    }
    report.problem(`${quoted(target)} is not a value, so the value is left empty`);
    return undefined;
  };

  if (row.cut) report.problem('a cell with more text than Zarn reads is cut short');
  const { name, quantity: times } = columns.counted(fullName);
  const item: Draft<IncomingItem> = { name: capped(name, CAPS.name, 'the name is') };
  for (const [field, subject] of SHORT_TEXTS) {
    const typed = field === 'location' ? columns.place(row) : text(field);
    // The register holds each serial number as the user typed it.
    const whole = field === 'serial' && !columns.register ? withoutSerialLabel(typed) : typed;
    const value = capped(whole, CAPS[field], subject);
    if (value) item[field] = value;
  }

  const quantity = parseQty(text('qty') || times);
  if (text('qty') || times) item.qty = quantity.n;
  if (quantity.note) report.problem(quantity.note);

  const value = toCents(money('value') ?? (money('total') ?? 0) / quantity.n);
  if (value > 0) item.value = value;

  for (const field of DATE_TARGETS) {
    const date = columns.date(row, field);
    if (date && field === 'purchased' && date > todayISO())
      report.problem(`${quoted(field)} is in the future, so the purchase date is left empty`);
    else if (date) item[field] = date;
    else if (date === null)
      report.problem(
        `${quoted(field)} is not a date Zarn can read, so the ${DATE_NAMES[field]} is left empty`,
      );
  }

  const months = parseMonths(text('serviceEvery'));
  if (months) item.serviceEvery = Math.min(months, MAX_MONTHS);
  else if (months === null)
    report.problem(
      `${quoted('serviceEvery')} is not a number of months, so the service interval is left empty`,
    );

  const notes = capped(columns.notes(row), CAPS.notes, 'the notes are');
  if (notes) item.notes = notes;
  return item;
}

/** Halves round up. Without `toPrecision`, 1.005 × 100 is 100.49999… and would round down. */
const toCents = (amount: number): number => Math.round(Number((amount * 100).toPrecision(15))) / 100;
