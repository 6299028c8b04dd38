/**
 * Finishes the merge of two versions of an invoice, after its lines and payments have merged one by one. The same
 * payment may have been entered on both devices, and the payments of both together may settle the invoice.
 */
import { noteChanges } from './field-times';
import type { MoneyDocument, Payment } from './model';
import { time } from './shape';

type Settle = (merged: MoneyDocument, versions: MoneyDocument[]) => MoneyDocument;
let settled: Settle = merged => merged;

/**
 * Registers the function that brings a merged invoice's status in line with its payments. It is in the paperwork
 * folder, with the sums.
 */
export const plugSettlement = (plugged: Settle): void => void (settled = plugged);

export function mergePayments(
  merged: MoneyDocument,
  winner: MoneyDocument,
  loser: MoneyDocument,
): MoneyDocument {
  const added = (doc: MoneyDocument, to: MoneyDocument): Payment[] =>
    (doc.payments ?? []).filter(({ id }) => !hasSeen(to, id));
  const ours = new Set(added(winner, loser));
  const isRepeated = (payment: Payment): boolean => {
    const repeat = [...ours].find(other => detailsOf(other) === detailsOf(payment));
    return !!repeat && ours.delete(repeat);
  };
  const theirs = added(loser, winner);
  const repeated = new Set(theirs.filter(isRepeated).map(({ id }) => id));
  // A version without notes on its fields won as a whole, so it lacks the payments that it hasn't seen.
  const missed = theirs.filter(({ id }) => loser.paymentIds?.includes(id) && !hasSeen(merged, id));
  const payments = [...(merged.payments ?? []), ...missed].filter(({ id }) => !repeated.has(id));
  const paymentIds = seenPaymentIds(merged, loser);
  const isChanged =
    payments.length !== (merged.payments ?? []).length ||
    paymentIds.length !== (merged.paymentIds ?? []).length;

  const joined = isChanged ? { ...merged, payments, paymentIds } : merged;
  const { status, ...rest } = settled(joined, [winner, loser]);
  if (!isChanged && status === merged.status) return merged;
  // Make the result newer than both versions, so that every device adopts it.
  const result: MoneyDocument = { ...rest, status, updatedAt: time(merged.updatedAt) + 1 };
  noteChanges('invoice', merged, result);
  return result;
}

const detailsOf = ({ date, amount, method = '', note = '' }: Payment): string =>
  JSON.stringify([date, Number(amount), method, note]);

export const seenPaymentIds = (a: MoneyDocument, b: MoneyDocument): string[] => [
  ...new Set([...(a.paymentIds ?? []), ...(b.paymentIds ?? [])]),
];

const hasSeen = ({ paymentIds = [], payments = [] }: MoneyDocument, id: string): boolean =>
  paymentIds.includes(id) || payments.some(payment => payment.id === id);
