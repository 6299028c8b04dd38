/** The wording and rows that the page, the plain text and the PDF of a document have in common. */
import { joinWithDots } from '../../core/base/text';
import { calc, isVoid, owing, r2 } from './calc';
import { knownCode } from './currencies';
import { DEVICE_FORMATS, type Formats } from './format';
import { payLinks, type PayButton, type PayContext } from './pay-links';
import { payTexts } from './pay-methods';
import { KINDS, type Snapshot } from './snapshot';

interface TotalRow {
  caption: string;
  value: string;
  /** "Total" and "Balance due" stand out. */
  total?: boolean;
}

export const COLUMNS = ['Description', 'Qty', 'Unit', 'Price', 'Amount'];
export const NUMERIC_COLUMNS = [1, 3, 4];

export const VOID_NOTICE = 'This invoice is void. There is nothing to pay.';

/** "Invoice INV-0007". */
export const docName = (doc: Snapshot): string => `${KINDS[doc.kind].label} ${doc.number ?? ''}`;

/** "Invoice INV-0007 — Spring campaign". */
export const docTitle = (doc: Snapshot): string => `${docName(doc)} — ${doc.title ?? ''}`;

export const notesHeading = (doc: Snapshot): string => (doc.kind === 'quote' ? 'Notes' : 'Terms');

export const taxCaption = (doc: Snapshot, rate: number): string => `${doc.taxLabel || 'Tax'} ${rate}%`;

/** The status, unless the document is still a draft. */
export const shownStatus = ({ status = '' }: Snapshot): string => (status === 'Draft' ? '' : status);

/** Returns a function that formats amounts with the document's currency sign. */
export const moneyOf =
  (doc: Snapshot, formats = DEVICE_FORMATS) =>
  (amount: unknown): string =>
    formats.amount(amount, doc.currency || '$');

/** The price of one unit, with the document's currency sign. */
export const unitPrice = (doc: Snapshot, price: unknown, formats = DEVICE_FORMATS): string =>
  formats.price(price, doc.currency || '$');

/** "Due 5 Dec 2026" or "Valid until 21 Dec 2026". Empty if the date isn't set or the invoice is void. */
export function deadline(doc: Snapshot, formats = DEVICE_FORMATS, separator = ' '): string {
  const { dateKey, dateLabel } = KINDS[doc.kind];
  return doc[dateKey] && !isVoid(doc) ? dateLabel + separator + formats.date(doc[dateKey]) : '';
}

/** One row of `COLUMNS` per line. */
export function lineRows(doc: Snapshot, formats: Formats = DEVICE_FORMATS): string[][] {
  const money = moneyOf(doc, formats);
  return calc(doc).lines.map(({ desc = '', qty = '', unit = '', price = '', amount }) => [
    desc,
    String(qty),
    unit,
    price === '' ? '' : unitPrice(doc, price, formats),
    money(amount),
  ]);
}

export function totalRows(doc: Snapshot, formats = DEVICE_FORMATS): TotalRow[] {
  const money = moneyOf(doc, formats);
  const { subtotal, rate, tax, total, deposit, received, paid, balance } = calc(doc);
  const rows: TotalRow[] = [{ caption: 'Subtotal', value: money(subtotal) }];
  if (rate > 0) rows.push({ caption: taxCaption(doc, rate), value: money(tax) });
  rows.push({ caption: 'Total', value: money(total), total: true });
  if (doc.kind !== 'invoice') return rows;
  if (deposit > 0) rows.push({ caption: 'Already paid', value: `-${money(deposit)}` });
  for (const { date, method, amount } of doc.payments ?? [])
    rows.push({
      caption: joinWithDots(`Paid ${formats.date(date)}`.trim(), method),
      value: `-${money(amount)}`,
    });
  // "Paid in full" needs no recorded payment, and the rows must still add up.
  const unrecorded = r2(paid - deposit - received);
  if (unrecorded > 0) rows.push({ caption: 'Paid', value: `-${money(unrecorded)}` });
  if (paid > 0 && !isVoid(doc)) rows.push({ caption: 'Balance due', value: money(balance), total: true });
  return rows;
}

export function payContext(doc: Snapshot): PayContext {
  // Version 1 links say "USD" for every sign that their build didn't know, so the sign is the better evidence.
  const guessed = !(Number(doc.v) >= 2) && doc.code === 'USD';
  return {
    amount: calc(doc).balance,
    code: guessed ? knownCode(doc.currency || '$') : (doc.code ?? ''),
    reference: doc.number,
    payee: doc.payee,
  };
}

export const payButtons = (doc: Snapshot): PayButton[] =>
  owing(doc) ? payLinks(doc.pay ?? {}, payContext(doc)) : [];

/**
 * The payment instructions for formats without buttons, starting with one line per Pay button. Empty if nothing is
 * owed or no way to pay is set.
 */
export function howToPayLines(doc: Snapshot): string[] {
  if (!owing(doc)) return [];
  const ways = [...payButtons(doc).map(({ label, href }) => `${label}: ${href}`), ...payTexts(doc.pay ?? {})];
  return ways.length ? [...ways, `Please quote ${doc.number ?? ''} as the reference.`] : [];
}
