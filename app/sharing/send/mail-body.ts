import { db } from '../../core/store/database';
import { fromLine } from '../documents/sender';

/** Joins the paragraphs of an e-mail and signs it. */
export function mailBody(paragraphs: string[], profile = db.profile): string {
  const sender = fromLine(profile);
  return [...paragraphs, sender ? `Thanks,\n${sender}` : 'Thanks'].join('\n\n');
}
