/** A venue's page: its rules, access details, contact and upcoming shoots. */
import { fmtShort, todayISO } from '../../core/base/dates';
import { h, type Child } from '../../core/base/element';
import { mailUrl, telUrl } from '../../core/base/links';
import type { Venue } from '../../core/store/model';
import { activeBookings, byDate, endOf } from '../../core/store/queries';
import { block, blockCard, row, rowActions, rowList, rowNote } from '../../core/ui/block';
import { backBtn, button, kv } from '../../core/ui/components';
import { iconLine } from '../../core/ui/icon-line';
import { guarded } from '../../core/ui/guarded';
import { hasGeo, mapButtons, miniMap } from '../../core/ui/map';
import { editVenue } from './form';
import { show } from './navigation';
import { chips, staleNote } from './rule-chips';

const asTyped = (text: string): HTMLElement => h('p', { class: 'as-typed' }, text);

/**
 * Builds two columns. Parts without content give a null, false or empty value in place of a block,
 * whereas the access and shoots blocks stay and show a note instead.
 */
export function detail(venue: Venue): Child {
  const { notes, permit, permitNotes } = venue;
  // True for 'Not needed' as well as 'Required', so it really means that the permit question has
  // an answer. With 'Unknown' and some permit notes, the block still appears, but its Permit row
  // has no value.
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
        guarded(venue.name, () => titleCard(venue)),
        guarded('Equipment rules', () => rulesSection(venue)),
        venue.rules?.trim() && block('Rules & restrictions', asTyped(venue.rules)),
        (needsPermit || permitNotes) &&
          block(
            'Permits & insurance',
            kv(['Permit', needsPermit && permit]),
            permitNotes && asTyped(permitNotes),
          ),
        guarded('Access & logistics', () => accessSection(venue)),
      ),
      h(
        'div',
        { class: 'view' },
        guarded('Contact', () => contactSection(venue)),
        notes && block('Notes', asTyped(notes)),
        venue.checked && blockCard(staleNote(venue)),
        guarded('Upcoming shoots here', () => shootsSection(venue)),
      ),
    ),
  ];
}

/**
 * An address made of spaces counts as none. The note at the end takes the place of the map buttons
 * when `mapButtons` returns nothing.
 */
const titleCard = (venue: Venue): HTMLElement => {
  const { name, type, address = '' } = venue;
  return blockCard(
    h(
      'div',
      { class: 'venue-title' },
      h('h1', null, name),
      type && h('p', { class: 'muted' }, type),
      address.trim() && iconLine('as-typed', '📍', address.trim()),
    ),
    hasGeo(venue.geo) && h('div', null, miniMap(venue)),
    mapButtons(venue) ?? rowNote('Add an address or map location to get directions.'),
  );
};

/**
 * `chips` returns null for a venue without rules, and passing that on avoids a heading with
 * nothing under it.
 */
function rulesSection(venue: Venue): HTMLElement | null {
  const rules = chips(venue);
  return rules && block('Equipment rules', rules);
}

function accessSection({ access, parking, power, hospital }: Venue): HTMLElement {
  const rows = kv(
    ['Access', access && asTyped(access)],
    ['Parking', parking],
    ['Power', power],
    ['Hospital', hospital],
  );
  // `kv` can return nothing, as when all four fields are empty. The optional call here and the
  // fallback below cover that case.
  rows?.classList.add('sentences');
  return block({ title: 'Access & logistics', id: 'venue-access' }, rows ?? rowNote('Nothing recorded yet.'));
}

/**
 * Any one of the three fields brings up the block. A name alone shows without the row of links,
 * and a phone number alone gives a row with one link.
 */
const contactSection = ({ contact, phone, email }: Venue): HTMLElement | null =>
  contact || phone || email
    ? block(
        'Contact',
        contact && h('b', null, contact),
        (phone || email) &&
          rowActions(
            phone && h('a', { class: 'btn ghost small', href: telUrl(phone) }, `📞 ${phone}`),
            email && h('a', { class: 'btn ghost small', href: mailUrl(email) }, '✉ ', h('span', null, email)),
          ),
      )
    : null;

/**
 * Lists the active bookings at this venue that haven't ended, in the order of `byDate`.
 */
function shootsSection({ id }: Venue): HTMLElement {
  const today = todayISO();
  // Compares the end rather than the start, so a shoot from the 3rd to the 5th is still listed on
  // the 5th and gone on the 6th. ISO dates sort correctly as text, which is why `>=` works. `sort`
  // reorders the new array that `filter` made, not the one from `activeBookings`.
  const ahead = activeBookings()
    .filter(booking => booking.venueId === id && endOf(booking) >= today)
    .sort(byDate);
  // Each row shows the start date, so a shoot that is already under way appears with a date in the
  // past.
  return block(
    'Upcoming shoots here',
    ahead.length
      ? rowList(
          ahead.map(({ title, date }) =>
            row(h('b', null, title), h('p', { class: 'muted' }, fmtShort(date))),
          ),
        )
      : rowNote('None booked. Choose this venue when you create a booking.'),
  );
}
