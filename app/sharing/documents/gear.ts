/** The equipment list document. Items use the field names of stored items, so a cleaned list can go straight to the import. */
import { isObject } from '../../core/base/value';
import { SharedError } from './errors';
import { GEAR_MAX, PLACES_MAX } from './limits';
import { amount, count, day, entriesOf, fieldsOf, head, line, list, text } from './rules';
import type { SentFields, DocumentHead } from './rules';

export interface SharedItem {
  /** The item's id on the sender's device. */
  ref: string;
  name: string;
  category: string;
  serial: string;
  location: string;
  qty: number;
  /** The value of one unit. */
  value: number | '';
  purchased: string;
  warranty: string;
  /** Months between services. */
  serviceEvery: number | '';
  firmware: string;
  notes: string;
}

export interface SharedKit {
  /** The kit's id on the sender's device. */
  ref: string;
  name: string;
  description: string;
  notes: string;
  /** Each item is named by its index in the document's `items`. */
  items: [index: number, qty: number][];
}

export interface GearDocument extends DocumentHead<'gear'> {
  /** The kit's name if a single kit was shared. */
  title: string;
  currency: string;
  by: { name: string; business: string };
  items: SharedItem[];
  kits: SharedKit[];
  /** How many items were left out for being over `GEAR_MAX`. */
  cut: number;
}

/** The document as written into a link. Empty details are left out, and numbers can be as the user typed them. */
export type SentGear = Omit<GearDocument, 'newer' | 'cut' | 'by' | 'items' | 'kits'> & {
  by: Partial<GearDocument['by']>;
  items: { [Field in keyof SharedItem]?: string | number }[];
  kits: (Partial<SharedKit> & Pick<SharedKit, 'items'>)[];
};

/** Throws "damaged" if no item has a name. */
export function cleanGear(sent: SentFields): GearDocument {
  const entries = entriesOf(sent.items);
  const items: SharedItem[] = [];
  // Kits name items by index, and dropping an entry shifts the ones after it.
  const newIndex = new Map<unknown, number>();
  entries.slice(0, GEAR_MAX).forEach((entry, index) => {
    const item = isObject(entry) && cleanItem(entry);
    if (!item || !item.name) return;
    newIndex.set(index, items.length);
    items.push(item);
  });
  if (!items.length) throw new SharedError('damaged');
  const by = fieldsOf(sent.by);
  return {
    ...head('gear', sent),
    title: line(sent.title),
    currency: line(sent.currency, 4),
    by: { name: line(by.name), business: line(by.business) },
    items,
    kits: cleanKits(sent.kits, newIndex),
    cut: Math.max(0, entries.length - GEAR_MAX),
  };
}

const cleanItem = (item: SentFields): SharedItem => ({
  ref: line(item.ref, 80),
  name: line(item.name),
  category: line(item.category, 60),
  serial: line(item.serial, 120),
  location: line(item.location, 120),
  qty: count(item.qty),
  value: amount(item.value, 1e9),
  purchased: day(item.purchased),
  warranty: day(item.warranty),
  serviceEvery: amount(item.serviceEvery, 600),
  firmware: line(item.firmware, 60),
  notes: text(item.notes, 2000),
});

function cleanKits(sent: unknown, newIndex: Map<unknown, number>): SharedKit[] {
  let room = PLACES_MAX;
  return list(sent, 200, kit => {
    const units = new Map<number, number>();
    for (const entry of entriesOf(kit.items).slice(0, GEAR_MAX)) {
      const [sentIndex, qty] = entriesOf(entry);
      const index = newIndex.get(sentIndex);
      if (index !== undefined) units.set(index, count(qty));
    }
    const items = [...units].slice(0, room);
    room -= items.length;
    return {
      ref: line(kit.ref, 80),
      name: line(kit.name),
      description: line(kit.description, 300),
      notes: text(kit.notes, 2000),
      items,
    };
  }).filter(kit => kit.name && kit.items.length);
}
