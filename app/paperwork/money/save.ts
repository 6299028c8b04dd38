/** The one way to store a quote or an invoice. */
import { itemId } from '../../bookings/workflow/checklists';
import { setChecks } from '../../bookings/workflow/ticks';
import { amountOf } from '../../core/base/amount';
import { byId, changePart } from '../../core/store/database';
import type { Booking, Draft, MoneyDocument } from '../../core/store/model';
import { toast } from '../../core/ui/messages';
import { NEWEST_CALC } from '../document/calc';
import { KINDS, type MoneyKind } from '../document/snapshot';
import { billing } from './billing';
import { docOf, fmtMoney, statusOf, totals, type Doc } from './figures';
import { markNumberUsed } from './numbers';
import { reopenedIfShort } from './paid';
import { forgetSending } from './sent-drafts';

const QUOTE_SENT = itemId('Quoted', 'Quote / estimate sent');
const INVOICE_SENT = itemId('Delivered', 'Final invoice sent');

/** The checklist lines that a save ticks, by kind and status. */
const TICKS = new Map([
  ['quote Sent', [QUOTE_SENT]],
  ['quote Accepted', [QUOTE_SENT]],
  ['invoice Sent', [INVOICE_SENT]],
  ['invoice Paid', [INVOICE_SENT, itemId('Delivered', 'Paid')]],
]);

/** Returns the booking as stored now. If it is gone, tells the user. */
export function storedBooking(id: string): Booking | undefined {
  const booking = byId('bookings', id);
  if (!booking) toast('That booking has been removed');
  return booking;
}

/** Returns the document as stored now. If it or its booking is gone, tells the user. */
export function storedDoc(bookingId: string, kind: MoneyKind): Doc | null {
  const booking = storedBooking(bookingId);
  const doc = docOf(booking, kind);
  if (booking && !doc) toast(`That ${kind} has been removed`);
  return doc;
}

/**
 * Replaces the stored document. Build `doc` from the document as stored now, in the same task: a copy read when a form
 * opened lacks the payments recorded elsewhere since.
 * @returns false if the booking is gone; the user has then been told
 */
export function saveDoc(bookingId: string, kind: MoneyKind, handedIn: MoneyDocument): boolean {
  const booking = storedBooking(bookingId);
  if (!booking) return false;
  const doc = kind === 'invoice' ? reopenedIfShort(handedIn, docOf(booking, kind)) : handedIn;
  changePart(bookingId, kind, stored => ({
    ...withArithmetic(doc, stored),
    ...(stored && doc.number !== stored.number && { firstNumber: stored.firstNumber ?? stored.number }),
    taxLabel: doc.taxLabel?.trim() || billing().taxLabel,
    ...statusDates(kind, doc, stored),
  }));
  if (statusOf(doc) !== 'Draft') {
    markNumberUsed(kind, doc.number);
    forgetSending(bookingId, kind);
  }
  const ticks = TICKS.get(`${kind} ${doc.status}`);
  if (ticks) setChecks({ id: bookingId }, ticks, true);
  if (doc !== handedIn) toast(`No longer paid in full: ${fmtMoney(totals(doc).balance)} is open`);
  return true;
}

export function setDocStatus(bookingId: string, kind: MoneyKind, status: string): void {
  const doc = docOf(byId('bookings', bookingId), kind);
  if (doc && saveDoc(bookingId, kind, { ...doc, status }))
    toast(`${KINDS[kind].label} marked ${status.toLowerCase()}`);
}

export function deleteDoc(bookingId: string, kind: MoneyKind): void {
  if (!storedBooking(bookingId) || !changePart(bookingId, kind, () => null)) return;
  forgetSending(bookingId, kind);
  toast(`${KINDS[kind].label} removed`);
}

/**
 * Gives a new document, or a draft whose figures changed, the newest arithmetic. A document that has gone out keeps its
 * own, because the client has seen its totals.
 */
export function withArithmetic(doc: MoneyDocument, stored: MoneyDocument | undefined): MoneyDocument {
  const isFree = !stored || (statusOf(doc) === 'Draft' && figuresOf(doc) !== figuresOf(stored));
  return isFree ? { ...doc, calc: NEWEST_CALC } : doc;
}

const figuresOf = ({ lines = [], taxRate, deposit }: MoneyDocument): string =>
  [...lines.flatMap(({ qty, price }) => [qty, price]), taxRate, deposit].map(amountOf).join();

function statusDates(kind: MoneyKind, doc: MoneyDocument, stored: MoneyDocument | undefined): MoneyDocument {
  const status = statusOf(doc);
  const now = Date.now();
  const dates: Draft<MoneyDocument> = {};
  if (status === 'Draft') dates.sentAt = null;
  if (status === 'Sent' && stored?.status !== 'Sent') dates.sentAt = doc.sentAt || now;
  if (kind === 'quote' && status === 'Accepted') dates.acceptedAt = doc.acceptedAt || now;
  if (kind === 'invoice') dates.paidAt = status === 'Paid' ? doc.paidAt || now : null;
  return dates;
}
