/**
 * A quote or invoice as a self-contained record. The app's page, the PDF, the plain text and the client's link are all
 * made from it, so they show the same figures. Nothing in this folder may load the store: the public page shares it.
 */
import type { MoneyDocument, MoneyLine, Payment } from '../../core/store/model';
import type { PayRecord } from './pay-methods';

export const KINDS = {
  quote: {
    label: 'Quote',
    statuses: ['Draft', 'Sent', 'Accepted', 'Declined'],
    dateLabel: 'Valid until',
    dateKey: 'until',
  },
  invoice: {
    label: 'Invoice',
    statuses: ['Draft', 'Sent', 'Paid', 'Void'],
    dateLabel: 'Due',
    dateKey: 'due',
  },
} as const;

export type MoneyKind = keyof typeof KINDS;

export type SnapshotLine = Pick<MoneyLine, 'desc' | 'qty' | 'unit' | 'price'>;
type SnapshotPayment = Pick<Payment, 'date' | 'amount' | 'method'>;

type StoredFields = Pick<
  MoneyDocument,
  'calc' | 'number' | 'date' | 'until' | 'due' | 'status' | 'taxLabel' | 'taxRate' | 'deposit' | 'notes'
>;

/** A stored document with its `kind` added is a valid snapshot. */
export interface Snapshot extends StoredFields {
  /** Format version: 2 today, 1 or missing in older links. */
  v?: number;
  kind: MoneyKind;
  /** The booking's title. */
  title?: string;
  /** The booking's dates, as one line. */
  when?: string;
  /** The sender's lines, business or name first. */
  from?: readonly string[];
  /** The recipient's lines, addressee first. */
  to?: readonly string[];
  lines?: readonly SnapshotLine[];
  payments?: readonly SnapshotPayment[];
  /** The sign shown before every amount. "$" if missing. */
  currency?: string;
  /** ISO 4217 code for Pay links. Empty if unknown. */
  code?: string;
  /** The sender's business or name, for payment requests. */
  payee?: string;
  /** The sender's address for a reply. */
  email?: string;
  /** Empty on a quote. */
  pay?: PayRecord;
}
