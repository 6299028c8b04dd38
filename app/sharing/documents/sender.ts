/** Who a link says it is from. */
import { joinWithDots } from '../../core/base/text';
import type { CrewDocument } from './crew';
import { mail } from './rules';

/** Returns the sender in one line: "Ana Ruiz · Northlight Films". */
export const fromLine = (sender?: { name?: string; business?: string } | null): string =>
  joinWithDots(sender?.name, sender?.business);

export type Producer = CrewDocument['by'];

const PHONE = /^[+(]?\d[\d\s().-]{5,}$/;

/** Returns who the link says it is from. Older links have only the `producer` line, which is taken apart. */
export function producerOf({ by, producer }: Pick<CrewDocument, 'by' | 'producer'>): Producer {
  if (by.name || by.business || by.phone || by.email) return { ...by, email: mail(by.email) };
  const sender = { name: '', business: '', phone: '', email: '' };
  for (const piece of producer.split(' · ').map(text => text.trim())) {
    if (!sender.email && mail(piece)) sender.email = piece;
    else if (!sender.phone && PHONE.test(piece)) sender.phone = piece;
    else if (!sender.name) sender.name = piece;
    else sender.business ||= piece;
  }
  return sender;
}
