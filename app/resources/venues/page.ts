/** A venue's own page: what it allows, how to get in and whom to call, and the shoots to come there. */
import { fmtShort, todayISO } from '../../core/base/dates';
import { h, type Child } from '../../core/base/element';
import { mailUrl, telUrl } from '../../core/base/links';
import type { Venue } from '../../core/store/model';
import { activeBookings, byDate, endOf } from '../../core/store/queries';
import { backBtn, button, kv } from '../../core/ui/blocks';
import { hasGeo, mapButtons, miniMap } from '../../core/ui/map';
import { editVenue } from './form';
import { show } from './navigation';
import { chips, staleNote } from './rule-chips';

const asTyped = (text: string): HTMLElement => h('p', { class: 'as-typed' }, text);

const section = (title: string, ...content: Child[]): HTMLElement =>
  h('section', null, h('h2', null, title), content);

/** Names with their values, on a surface of their own. */
function card(...rows: Parameters<typeof kv>): HTMLElement | null {
  const list = kv(...rows);
  list?.classList.add('card');
  return list;
}

export function detail(venue: Venue): Child {
  const { name, type, address = '', notes, permit, permitNotes, access, parking, power, hospital } = venue;
  const needsPermit = !!permit && permit !== 'Unknown';
  return [
    h(
      'div',
      { class: 'page-head' },
      backBtn('Venues', () => show()),
      button('Edit', () => editVenue(venue), '', { 'data-fk': 'edit-venue' }),
    ),
    h(
      'div',
      { class: 'two' },
      h(
        'div',
        { class: 'view' },
        h(
          'div',
          { class: 'card' },
          h('h1', null, name),
          type && h('p', { class: 'muted' }, type),
          address.trim() && h('p', { class: 'as-typed' }, `📍 ${address.trim()}`),
        ),
        hasGeo(venue.geo) && miniMap(venue),
        mapButtons(venue) ??
          h('p', { class: 'muted small' }, 'Add an address or map location to get directions.'),
        rulesSection(venue),
        venue.rules?.trim() &&
          section('Rules & restrictions', h('div', { class: 'card' }, asTyped(venue.rules))),
        (needsPermit || permitNotes) &&
          section(
            'Permits & insurance',
            h(
              'div',
              { class: 'card' },
              kv(['Permit', needsPermit && permit]),
              permitNotes && asTyped(permitNotes),
            ),
          ),
        section(
          'Access & logistics',
          card(
            ['Access', access && asTyped(access)],
            ['Parking', parking],
            ['Power', power],
            ['Hospital', hospital],
          ) ?? h('p', { class: 'muted small' }, 'Nothing recorded yet.'),
        ),
      ),
      h(
        'div',
        { class: 'view' },
        contactSection(venue),
        notes && section('Notes', asTyped(notes)),
        staleNote(venue),
        shootsSection(venue),
      ),
    ),
  ];
}

function rulesSection(venue: Venue): HTMLElement | null {
  const rules = chips(venue);
  return rules && section('Equipment rules', rules);
}

const contactSection = ({ contact, phone, email }: Venue): HTMLElement | false =>
  !!(contact || phone || email) &&
  section(
    'Contact',
    h(
      'div',
      { class: 'card' },
      contact && h('b', null, contact),
      (phone || email) &&
        h(
          'div',
          { class: 'actions' },
          phone && h('a', { class: 'btn small', href: telUrl(phone) }, `📞 ${phone}`),
          email && h('a', { class: 'btn small', href: mailUrl(email) }, `✉ ${email}`),
        ),
    ),
  );

function shootsSection({ id }: Venue): HTMLElement {
  const today = todayISO();
  const ahead = activeBookings()
    .filter(booking => booking.venueId === id && endOf(booking) >= today)
    .sort(byDate);
  return section(
    'Upcoming shoots here',
    ahead.length
      ? h(
          'ul',
          { class: 'list' },
          ahead.map(({ title, date }) =>
            h('li', { class: 'card' }, h('b', null, title), h('p', { class: 'muted' }, fmtShort(date))),
          ),
        )
      : h('p', { class: 'muted small' }, 'None booked. Choose this venue when you create a booking.'),
  );
}
