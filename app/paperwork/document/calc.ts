/** The sums of a quote or invoice. */
import { amountOf } from '../../core/base/amount';
import type { Snapshot, SnapshotLine } from './snapshot';

export interface Figures {
  lines: (SnapshotLine & { amount: number })[];
  subtotal: number;
  /** Tax rate in per cent. */
  rate: number;
  tax: number;
  total: number;
  deposit: number;
  /** The sum of the recorded payments. */
  received: number;
  /** Deposit plus payments. At least the total on an invoice marked "Paid". */
  paid: number;
  /** Never negative, and 0 on a void invoice. */
  balance: number;
}

/** Rounds to cents, halves away from zero. */
export function r2(value: number): number {
  // 15 significant digits remove the floating-point error: 1.005 * 100 is 100.49999999999999.
  const cents = Math.round(Number((Math.abs(value) * 100).toPrecision(15)));
  return amountOf((Math.sign(value) * cents) / 100) || 0; // `|| 0` turns -0 into 0
}

/** The arithmetic of new documents, as stored in their `calc` field. docs/money-documents.md tells how to add one. */
export const NEWEST_CALC = 2;

/** Rounds every figure to cents before it is used further, so the printed lines add up to the printed total. */
export const calc = (doc: Snapshot): Figures =>
  Number(doc.calc) >= NEWEST_CALC ? figures(doc, r2, r2) : calcV1(doc);

export function isPaid(doc: Snapshot): boolean {
  if (doc.kind !== 'invoice') return false;
  const { total, balance } = calc(doc);
  return doc.status === 'Paid' || (!isVoid(doc) && total > 0 && balance === 0);
}

export const isVoid = ({ kind, status }: Snapshot): boolean => kind === 'invoice' && status === 'Void';

/** Whether an invoice still asks for money. A paid or void invoice has no balance, so it never does. */
export const owing = (doc: Snapshot): boolean => doc.kind === 'invoice' && calc(doc).balance > 0;

/** The older arithmetic rounds only the balance. Documents sent under it must keep the totals that the client saw. */
const calcV1 = (doc: Snapshot): Figures =>
  figures(
    doc,
    value => value,
    balance => amountOf(Math.round(balance * 100) / 100),
  );

type Round = (value: number) => number;

function figures(doc: Snapshot, round: Round, roundBalance: Round): Figures {
  const lines = (doc.lines ?? []).map(line => ({
    ...line,
    amount: round(amountOf(line.qty) * amountOf(line.price)),
  }));
  const subtotal = round(sum(lines));
  const rate = amountOf(doc.taxRate);
  const tax = round((subtotal * rate) / 100);
  const total = round(subtotal + tax);
  const deposit = round(amountOf(doc.deposit));
  const received = round(sum(doc.payments ?? []));
  const markedPaid = doc.kind === 'invoice' && doc.status === 'Paid';
  const paid = round(markedPaid ? Math.max(total, deposit + received) : deposit + received);
  const balance = isVoid(doc) ? 0 : Math.max(0, roundBalance(total - paid));
  return { lines, subtotal, rate, tax, total, deposit, received, paid, balance };
}

const sum = (items: readonly { amount?: unknown }[]): number =>
  items.reduce((total, { amount }) => total + amountOf(amount), 0);
