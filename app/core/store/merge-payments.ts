/**
 * Finishes the merge of two versions of an invoice, after its lines and payments have merged one by one. The same
 * payment may have been entered on both devices, and the payments of both together may settle the invoice.
 */
import { by } from '../base/text';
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
  // A version without notes on its fields won as a whole, so it lacks the payments that it hasn't seen.
  const missed = (loser.payments ?? []).filter(
    ({ id }) => loser.paymentIds?.includes(id) && !hasSeen(winner, id) && !hasSeen(merged, id),
  );
  const all = [...(merged.payments ?? []), ...missed];
  const repeated = repeatsIn(all.filter(onlyIn(winner, loser)), all.filter(onlyIn(loser, winner)));
  const payments = all.filter(({ id }) => !repeated.has(id));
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

const onlyIn =
  (doc: MoneyDocument, other: MoneyDocument) =>
  ({ id }: Payment): boolean =>
    holds(doc, id) && !holds(other, id);

/**
 * Returns the ids of the payments that repeat another one. Of each two, it is the same on every device: if each device
 * dropped another one, both would be lost.
 */
function repeatsIn(ours: Payment[], theirs: Payment[]): Set<string> {
  const byId = by<Payment>(({ id }) => id);
  const left = ours.toSorted(byId);
  const repeated = new Set<string>();
  for (const payment of theirs.toSorted(byId)) {
    const at = left.findIndex(other => detailsOf(other) === detailsOf(payment));
    const [other] = at < 0 ? [] : left.splice(at, 1);
    if (other) repeated.add(other.id > payment.id ? other.id : payment.id);
  }
  return repeated;
}

const detailsOf = ({ date, amount, method = '', note = '' }: Payment): string =>
  JSON.stringify([date, Number(amount), method, note]);

export const seenPaymentIds = (a: MoneyDocument, b: MoneyDocument): string[] => [
  ...new Set([...(a.paymentIds ?? []), ...(b.paymentIds ?? [])]),
];

const holds = ({ payments = [] }: MoneyDocument, id: string): boolean =>
  payments.some(payment => payment.id === id);

const hasSeen = (doc: MoneyDocument, id: string): boolean => !!doc.paymentIds?.includes(id) || holds(doc, id);
