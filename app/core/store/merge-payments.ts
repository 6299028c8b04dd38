/**
 * An invoice merges as a whole, so correcting a typo on one device would erase a payment that another device recorded
 * while it was offline. These functions carry such payments over to the version that wins.
 */
import type { MoneyDocument, Payment } from './model';
import { time } from './shape';

type PaidCheck = (invoice: MoneyDocument) => boolean;
let isPaidInFull: PaidCheck = () => false;

/**
 * Registers the check whether an invoice's payments cover its total. It is in the paperwork folder, with the other
 * sums.
 */
export const plugPaidCheck = (check: PaidCheck): void => void (isPaidInFull = check);

/** Returns `winner` with the payments that only `loser` has seen, or `winner` itself if there are none. */
export function withMissedPayments(winner: MoneyDocument, loser: MoneyDocument): MoneyDocument {
  // An invoice that replaced a deleted one must not inherit its payments.
  if (!isSameInvoice(winner, loser)) return winner;
  const unseen = (loser.paymentIds ?? []).filter(id => !hasSeen(winner, id));
  if (!unseen.length) return winner;

  // The user may have entered the same payment on both devices. It counts once.
  const repeats = new Set(winner.payments?.filter(({ id }) => !hasSeen(loser, id)));
  const isRepeated = (payment: Payment): boolean => {
    const repeat = [...repeats].find(other => detailsOf(other) === detailsOf(payment));
    return !!repeat && repeats.delete(repeat);
  };
  const missed = (loser.payments ?? []).filter(
    payment => unseen.includes(payment.id) && !isRepeated(payment),
  );
  const merged: MoneyDocument = {
    ...winner,
    payments: [...(winner.payments ?? []), ...missed],
    paymentIds: seenPaymentIds(winner, loser),
    // Make the result newer than both versions, so that every device adopts it.
    updatedAt: time(winner.updatedAt) + 1,
  };
  const isOpen = ['Draft', 'Sent'].includes(winner.status || 'Draft');
  if (!missed.length || !isOpen || !isPaidInFull(merged)) return merged;
  return { ...merged, status: 'Paid', paidAt: loser.paidAt || lastPaymentAt(merged) };
}

const detailsOf = ({ date, amount, method = '', note = '' }: Payment): string =>
  JSON.stringify([date, Number(amount), method, note]);

function lastPaymentAt({ payments = [], updatedAt }: MoneyDocument): number | undefined {
  const last = payments
    .map(({ date = '' }) => date)
    .sort()
    .at(-1);
  // Noon UTC, because local time would give each device a different result.
  return Date.parse(`${last}T12:00Z`) || updatedAt;
}

export const seenPaymentIds = (a: MoneyDocument, b: MoneyDocument): string[] => [
  ...new Set([...(a.paymentIds ?? []), ...(b.paymentIds ?? [])]),
];

const isSameInvoice = (a: MoneyDocument, b: MoneyDocument): boolean =>
  a.number === b.number || (a.firstNumber ?? a.number) === (b.firstNumber ?? b.number);

const hasSeen = ({ paymentIds = [], payments = [] }: MoneyDocument, id: string): boolean =>
  paymentIds.includes(id) || payments.some(payment => payment.id === id);
