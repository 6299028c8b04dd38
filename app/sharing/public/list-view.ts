/** Renders a shared equipment list. */
import { noonOf } from '../../core/base/dates';
import { h } from '../../core/base/element';
import { count } from '../../core/base/text';
import type { GearDocument, SharedItem, SharedKit } from '../documents/gear';
import { GEAR_MAX } from '../documents/limits';
import { fromLine } from '../documents/sender';
import { actions, button, elsewhere, who, type PageView } from './page';
import { byCategory, factsLine, note, section, withQty } from './paper';

/** Above this many items, the browser lays out only the rows that are in view. */
const LONG_ITEMS = 200;

/**
 * The formatters are created once and reused, because constructing one for each row would slow
 * down a long list.
 */
const dateFormat = new Intl.DateTimeFormat(undefined, { day: 'numeric', month: 'long', year: 'numeric' });
const wholeFormat = new Intl.NumberFormat();
const centsFormat = new Intl.NumberFormat(undefined, { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/**
 * Whole amounts get no decimals and all others exactly two: in an English locale, 1200 becomes
 * "1,200" and 12.5 becomes "12.50". The sign goes in front as it is, without a space.
 */
const amount = (value: number, sign: string): string =>
  sign + (Number.isInteger(value) ? wholeFormat : centsFormat).format(value);

/**
 * Title and sender are settled once here and passed on, so that the window title, the bar and the
 * paper agree. An empty sender removes the dash and the "from" parts.
 */
export function listView(doc: GearDocument): PageView {
  const title = doc.title || 'Equipment list';
  const sender = fromLine(doc.by);
  return {
    title: sender ? `${title} — ${sender}` : title,
    bar: [
      who('Equipment list', sender && `from ${sender}`),
      actions(
        'Equipment',
        button('Print', () => print()),
      ),
      elsewhere('Equipment'),
    ],
    paper: listPaper(doc, title, sender),
  };
}

function listPaper(
  { items, kits, cut, made, currency }: GearDocument,
  title: string,
  sender: string,
): HTMLElement {
  // Counts pieces rather than rows: quantities of 2, 1 and 4 give 7 items. The threshold for a
  // long paper looks at rows instead.
  const units = items.reduce((sum, { qty }) => sum + qty, 0);
  // An item without a price counts as 0: two pieces at 50 plus one unpriced item make 100. If the
  // total is 0, the "worth" part is left out.
  const total = items.reduce((sum, { value, qty }) => sum + (value || 0) * qty, 0);
  return h(
    'article',
    { class: items.length > LONG_ITEMS ? 'paper long' : 'paper' },
    h('h1', null, title),
    factsLine(
      'sub',
      count(units, 'item'),
      total > 0 && `worth ${amount(total, currency)}`,
      sender && `from ${sender}`,
    ),
    cut > 0 &&
      note(
        `This list is longer than one link carries: only its first ${GEAR_MAX.toLocaleString()} items are here, and ${count(cut, 'more item')} ${cut === 1 ? 'is' : 'are'} not. Ask ${sender || 'the sender'} for the rest in a second link.`,
        'note cut',
      ),
    byCategory(items, item => item.category).map(([category, group]) =>
      section(
        category,
        h(
          'ul',
          { class: 'items' },
          group.map(item => itemRow(item, currency)),
        ),
      ),
    ),
    section(
      kits.length === 1 ? 'Kit' : 'Kits',
      kits.map(kit => kitRow(kit, items)),
    ),
    note(
      `${made ? `Sent ${dateFormat.format(made)}. ` : ''}This is a one-off copy from that moment: it does not change when the sender’s list does. Add to my Zarn shows you every item first, and matches serial numbers you already have.`,
    ),
  );
}

/**
 * Comparing the value with an empty string lets a price of 0 still be shown, where a plain truth
 * test would hide it. The price is for one piece, so "each" is added when there are several. Empty
 * facts drop out, and their line goes too if none is left.
 */
function itemRow(item: SharedItem, currency: string): HTMLElement {
  const { name, qty, value, serial, location, purchased, warranty, serviceEvery, firmware, notes } = item;
  return h(
    'li',
    null,
    h('span', { class: 'name' }, withQty(name, qty)),
    value !== '' && h('span', { class: 'val' }, amount(value, currency), qty > 1 && ' each'),
    factsLine(
      'more',
      serial && `Serial number ${serial}`,
      location && `Kept: ${location}`,
      purchased && `Bought ${dateFormat.format(noonOf(purchased))}`,
      warranty && `Warranty until ${dateFormat.format(noonOf(warranty))}`,
      !!serviceEvery && `Service every ${count(serviceEvery, 'month')}`,
      firmware && `Firmware ${firmware}`,
    ),
    notes && note(notes, 'more notes'),
  );
}

/**
 * A kit names its items by position in the full list, so `items` must arrive in its original
 * order, not grouped by category. The pairs [0, 2] and [3, 1] give the first item's name with "×
 * 2", then the fourth item's name alone. A position outside the list gives an empty name instead
 * of an exception.
 */
const kitRow = (kit: SharedKit, items: SharedItem[]): HTMLElement =>
  h(
    'div',
    { class: 'kit' },
    h('p', null, h('b', null, kit.name), kit.description && ` — ${kit.description}`),
    note(kit.items.map(([index, qty]) => withQty(items[index]?.name ?? '', qty)).join(', '), 'more'),
    kit.notes && note(kit.notes, 'notes'),
  );
