/** The Equipment block on a booking's page: the user's own equipment and the rentals. */
import { h, type Child } from '../../core/base/element';
import { groupBy } from '../../core/base/text';
import { byId } from '../../core/store/database';
import type { Booking } from '../../core/store/model';
import { currency } from '../../core/store/queries';
import { block, rowActions, rowNote } from '../../core/ui/block';
import { button } from '../../core/ui/components';
import '../../core/ui/hooks';
import { facts } from '../../core/ui/facts';
import { foldList } from '../../core/ui/fold-list';
import { onUse } from '../../core/ui/load';
import { rentalsBlock } from '../lists/rentals';
import { bookedGear, countUnits, gearValue, type BookedItem } from './booked-gear';

const clashWarning = (clashing: number): string =>
  clashing === 1
    ? '⚠ 1 item is also booked on another job that overlaps these dates.'
    : `⚠ ${clashing} items are also booked on another job that overlaps these dates.`;

export function equipmentBlock(booking: Booking, redraw: () => void): HTMLElement {
  // Ids of deleted items are already dropped here, so the title, the clash count, the rows and the
  // total value all cover the same items.
  const items = bookedGear(booking);
  // A kit that has been deleted has no name and flattens to nothing: with the ids k and gone,
  // where only k is stored, one name is listed.
  const kits = (booking.kits ?? []).flatMap(id => byId('kits', id)?.name ?? []);
  // Counts items, not units or bookings: two lights that clash with three other jobs add 1.
  const clashing = items.filter(({ clashes }) => clashes.length).length;
  return block(
    { title: `Equipment (${countUnits(items)})`, id: 'bk-kit' },
    kits.length > 0 && rowNote(`Kits: ${kits.join(', ')}`),
    clashing > 0 && h('p', { class: 'warn' }, clashWarning(clashing)),
    items.length
      ? [
          foldList(`${booking.id}:gear`, items, gearRows, redraw),
          rowNote('Kit value on this shoot: ', h('b', null, currency(), gearValue(items).toLocaleString())),
        ]
      : rowNote('No equipment selected.'),
    rowActions(
      button('Open equipment list →', () => window.huvoGo?.('gear'), 'ghost small'),
      items.length > 0 && button('＋ Save as kit', () => saveAsKit(booking), 'ghost small'),
    ),
    rentalsBlock(booking),
  );
}

/**
 * The form's module is imported only when a kit is to be saved. The result may be missing, which
 * is why saveAsKit calls it with `?.` and then does nothing.
 */
const kitForm = onUse('the kit form', () => import('../../resources/gear/kit-form'));

/** Opens the form for a new kit, prefilled with the booking's equipment. */
const saveAsKit = async ({ title, gear, gearQty = {} }: Booking): Promise<void> =>
  (await kitForm())?.editKit({ name: title, description: '', gear, gearQty, notes: '' });

/**
 * Gets the items that the fold list shows at the moment, which can be fewer than all of them.
 * bookedGear has put the items of a category next to each other, so a shortened list can cut into
 * its last category but never scatters one over several headings.
 */
const gearRows = (items: BookedItem[]): Child =>
  [...groupBy(items, ({ category }) => category)].map(([category, its]) =>
    h(
      'div',
      { class: 'gear-category' },
      h('h3', null, category),
      h('ul', { class: 'gear-lines' }, its.map(gearLine)),
    ),
  );

/**
 * A quantity of 1 is left out: two units of a light read “light ×2”, a single lens just “lens”.
 * The titles of the clashing bookings follow in the same line.
 */
const gearLine = ({ item, units, clashes }: BookedItem): HTMLElement =>
  h(
    'li',
    { class: clashes.length ? 'clash' : null },
    h(
      'span',
      null,
      item.name,
      units > 1 && ` ×${units}`,
      clashes.length > 0 && ` ⚠ also on: ${clashes.map(({ title }) => title).join(', ')}`,
    ),
    h('span', { class: 'muted small' }, facts(item.location && `📍 ${item.location}`, item.serial)),
  );
