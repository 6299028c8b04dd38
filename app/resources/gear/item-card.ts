/** An item of the equipment list: what it is, where it is, and when it is booked. */
import { fmtShort } from '../../core/base/dates';
import { h } from '../../core/base/element';
import { count } from '../../core/base/text';
import type { Booking, GearItem } from '../../core/store/model';
import { endOf, inMoney, qtyOf, usedQty } from '../../core/store/queries';
import { iconButton, pill } from '../../core/ui/blocks';
import { cardHead } from './card-head';
import { placeOf } from './inventory';
import { editGear, moveItem } from './item-form';
import { serviceState } from './service';
import { serviceSheet, stateLine } from './service-log';

/** So many of the bookings ahead are told. */
const TOLD = 5;

/** What an item is booked for. */
interface ItemUse {
  ahead: { first: string; last: string; units: number; title: string; client?: string }[];
  /** How many shoots it was on. */
  past: number;
}

/** @param bookings the active ones that it is on, by date */
export function useOf({ id }: GearItem, bookings: Booking[], today: string): ItemUse {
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

export function itemCard(item: GearItem, { ahead, past }: ItemUse): HTMLElement {
  const { id, name = '', serial, notes } = item;
  const owned = qtyOf(item);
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
    serviceState(item).map(stateLine),
    ahead.slice(0, TOLD).map(bookingLine),
    past > 0 && h('p', { class: 'muted small' }, `Used on ${count(past, 'past shoot')}`),
    notes && h('p', { class: 'muted as-typed' }, notes),
  );
}

function placeButton(item: GearItem): HTMLElement {
  const place = placeOf(item);
  return h(
    'button',
    {
      type: 'button',
      class: place ? 'where' : 'where muted',
      'aria-label': `Where ${item.name ?? ''} is`,
      // Its name leaves out where.
      'aria-description': place,
      title: 'Change where it is',
      'data-fk': `where:${item.id}`,
      onclick: () => moveItem(item),
    },
    h('span', null, `📍 ${place || 'Where is it?'}`),
  );
}

const bookingLine = ({ first, last, units, title, client }: ItemUse['ahead'][number]): HTMLElement =>
  h(
    'p',
    { class: 'small' },
    h('b', null, last > first ? `${fmtShort(first)} – ${fmtShort(last)}` : fmtShort(first)),
    units > 1 && ` ×${units}`,
    ` — ${title}`,
    client && [' ', h('span', { class: 'muted fact' }, `(${client})`)],
  );
