/**
 * An invoice merges as a whole, so correcting a typo on one device would erase a payment that another device recorded
 * while it was offline. These functions carry such payments over to the version that wins.
 */
import type { MoneyDocument, Payment } from './model';
import { time } from './shape';

/** Returns `winner` itself if `loser` recorded no payment that it hasn't seen. Never removes a payment. */
export function withMissedPayments(winner: MoneyDocument, loser: MoneyDocument): MoneyDocument {
  // Another number means another invoice: the first one was deleted, and its payments with it.
  if (winner.number !== loser.number) return winner;
  const unseen = (loser.paymentIds ?? []).filter(id => !hasSeen(winner, id));
  if (!unseen.length) return winner;

  // A user who misses a payment on one device records it there again. It must not count twice.
  const repeats = new Set(winner.payments?.filter(({ id }) => !hasSeen(loser, id)));
  const isRepeated = ({ date, amount }: Payment): boolean => {
    const repeat = [...repeats].find(other => other.date === date && other.amount === amount);
    return !!repeat && repeats.delete(repeat);
  };
  const missed = (loser.payments ?? []).filter(
    payment => unseen.includes(payment.id) && !isRepeated(payment),
  );
  return {
    ...winner,
    payments: [...(winner.payments ?? []), ...missed],
    paymentIds: seenPaymentIds(winner, loser),
    // Newer than both versions, so that every device adopts it.
    updatedAt: time(winner.updatedAt) + 1,
  };
}

export const seenPaymentIds = (a: MoneyDocument, b: MoneyDocument): string[] => [
  ...new Set([...(a.paymentIds ?? []), ...(b.paymentIds ?? [])]),
];

const hasSeen = ({ paymentIds = [], payments = [] }: MoneyDocument, id: string): boolean =>
  paymentIds.includes(id) || payments.some(payment => payment.id === id);
