import { fmtDate } from '../../core/base/dates';
import { calc, isPaid, owing } from '../document/calc';
import { deadline, moneyOf } from '../document/content';
import type { Snapshot } from '../document/snapshot';

interface StatusTag {
  text: string;
  /** The tag's class, where it isn't neutral. */
  style?: 'paid' | 'over';
}

/** Tells the client in one line what to pay and by when. */
export function statusTag(doc: Snapshot, today: string): StatusTag {
  if (doc.kind === 'quote')
    return { text: doc.status === 'Accepted' ? 'Accepted' : deadline(doc) || 'Quote' };
  if (isPaid(doc)) return { text: 'Paid, thank you', style: 'paid' };
  if (doc.status === 'Void') return { text: 'Void' };
  if (!owing(doc)) return { text: 'Nothing to pay' };
  const due = `${moneyOf(doc)(calc(doc).balance)} due`;
  if (!doc.due) return { text: due };
  return doc.due < today
    ? { text: `${due}, was due ${fmtDate(doc.due)}`, style: 'over' }
    : { text: `${due} by ${fmtDate(doc.due)}` };
}
