/** The card of an equipment item, showing its details, location and bookings. */
import { fmtShort } from '../../core/base/dates';
import { h } from '../../core/base/element';
import { count } from '../../core/base/text';
import type { Booking, GearItem } from '../../core/store/model';
import { endOf, inMoney, qtyOf, usedQty } from '../../core/store/queries';
import { iconButton, pill } from '../../core/ui/components';
import { cardHead } from './card-head';
import { placeOf } from './inventory';
import { editGear, moveItem } from './item-form';
import { serviceState } from './service';
import { serviceSheet, serviceAlertLine } from './service-log';

/** The maximum number of upcoming bookings listed on a card. */
const MAX_BOOKINGS_SHOWN = 5;

/** An item's upcoming bookings and past use. */
interface ItemUse {
  /**
   * `first` and `last` are equal for a booking of one day. `units` is how many of this item the
   * booking takes, not how many are owned.
   */
  ahead: { first: string; last: string; units: number; title: string; client?: string }[];
  /** The number of past shoots that used the item. */
  past: number;
}

/** @param bookings The active bookings that include the item, sorted by date. */
export function itemUse({ id }: GearItem, bookings: Booking[], today: string): ItemUse {
  // The dates are compared as strings, which works because ISO dates sort in calendar order. The
  // end date decides, so a shoot that began yesterday and ends today is still ahead; it counts as
  // past from tomorrow.
  const ahead = bookings.filter(booking => endOf(booking) >= today);
  return {
    past: bookings.length - ahead.length,
    ahead: ahead.map(booking => ({
      first: booking.date,
      last: endOf(booking),
      units: usedQty(booking, id),
      title: booking.title ?? '',
      client: booking.client,
    })),
  };
}

/**
 * Draws from the item and the `ItemUse` it is given, without looking up bookings itself. The pill
 * counts all the upcoming bookings while the lines below stop at `MAX_BOOKINGS_SHOWN`: with 7
 * ahead, it says "7 booked" above 5 lines.
 */
export function itemCard(item: GearItem, { ahead, past }: ItemUse): HTMLElement {
  const { id, name = '', serial, notes } = item;
  const owned = qtyOf(item);
  // This is the value of one unit. An item with a quantity of 3 therefore shows it with " each",
  // and a single item shows the bare amount. An empty text falls through to the second branch and
  // stays empty.
  const worth = inMoney(item.value);
  return h(
    'li',
    { class: 'line gear-card', 'data-id': id },
    cardHead(
      name,
      [
        owned > 1 && `${owned} owned`,
        serial && `S/N ${serial}`,
        worth && owned > 1 ? `${worth} each` : worth,
      ],
      placeButton(item),
      h(
        'div',
        { class: 'gear-tools' },
        ahead.length ? pill(`${ahead.length} booked`, 'ok') : pill('Free'),
        iconButton('🔧', `Service log for ${name}`, () => serviceSheet(item), {
          title: 'Service log',
          'data-fk': `service:${id}`,
        }),
        iconButton('✎', `Edit ${name}`, () => editGear(item), { 'data-fk': `edit:${id}` }),
      ),
    ),
    serviceState(item).map(serviceAlertLine),
    ahead.slice(0, MAX_BOOKINGS_SHOWN).map(bookingLine),
    past > 0 && h('p', { class: 'muted small' }, `Used on ${count(past, 'past shoot')}`),
    notes && h('p', { class: 'muted as-typed' }, notes),
  );
}

function placeButton(item: GearItem): HTMLElement {
  // The place is trimmed, so a location of nothing but spaces counts as none: the button is muted
  // and asks "Where is it?".
  const place = placeOf(item);
  return h(
    'button',
    {
      type: 'button',
      class: place ? 'where' : 'where muted',
      'aria-label': `Where ${item.name ?? ''} is`,
      // The aria-label replaces the visible text, so expose the location as the description.
      'aria-description': place,
      title: 'Change where it is',
      'data-fk': `where:${item.id}`,
      // Opens the short location form rather than the full editor.
      onclick: () => moveItem(item),
    },
    h('span', null, `📍 ${place || 'Where is it?'}`),
  );
}

/**
 * A range is written only when the end is later than the start, and the multiplier only from 2
 * units, so a one-day booking of one unit shows its date and title without either.
 */
const bookingLine = ({ first, last, units, title, client }: ItemUse['ahead'][number]): HTMLElement =>
  h(
    'p',
    { class: 'small' },
    h('b', null, last > first ? `${fmtShort(first)} – ${fmtShort(last)}` : fmtShort(first)),
    units > 1 && ` ×${units}`,
    ` — ${title}`,
    client && [' ', h('span', { class: 'muted fact' }, `(${client})`)],
  );
