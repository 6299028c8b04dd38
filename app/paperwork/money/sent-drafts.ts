/**
 * Remembers which drafts have left this device, so that their page can ask for "Mark as sent". The phone may close the app
 * while the user is in the mail app, so this is stored.
 */
import { byId, touch } from '../../core/store/database';
import { lsJson, lsSet } from '../../core/store/device';
import type { MoneyKind } from '../document/snapshot';
import { docOf, statusOf } from './figures';

const SENT_DRAFTS = 'huvo-sent-drafts';

const idOf = (bookingId: string, kind: MoneyKind): string => `${kind}:${bookingId}`;

function stored(): unknown[] {
  const list = lsJson(SENT_DRAFTS);
  return Array.isArray(list) ? list : [];
}

export const hasLeftDevice = (bookingId: string, kind: MoneyKind): boolean =>
  stored().includes(idOf(bookingId, kind));

/** Does nothing for a document that isn't a draft. */
export function noteSending(bookingId: string, kind: MoneyKind): void {
  const doc = docOf(byId('bookings', bookingId), kind);
  if (!doc || statusOf(doc) !== 'Draft' || hasLeftDevice(bookingId, kind)) return;
  lsSet(SENT_DRAFTS, JSON.stringify([...stored(), idOf(bookingId, kind)]));
  touch();
}

/** Called when the document is marked as sent or deleted. */
export function forgetSending(bookingId: string, kind: MoneyKind): void {
  if (!hasLeftDevice(bookingId, kind)) return;
  const rest = stored().filter(id => id !== idOf(bookingId, kind));
  lsSet(SENT_DRAFTS, rest.length ? JSON.stringify(rest) : null);
}
