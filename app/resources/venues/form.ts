/** The form for adding or editing a venue. */
import { changeRecords } from '../../core/store/database';
import type { Booking, Venue } from '../../core/store/model';
import type { Field } from '../../core/ui/form/field';
import { openRecordForm } from '../../core/ui/form/record-form';
import { showIfHidden } from '../show-cards';
import { search, show } from './navigation';
import { PERMS, VENUE_TYPES } from './rules';

/**
 * The permit option 'Unknown' is also compared by text in the venue's page, which treats it as no
 * answer, so both places must change together.
 */
const FIELDS: Field<keyof Venue>[] = [
  { key: 'name', label: 'Venue name', required: true },
  { key: 'type', label: 'Type', list: VENUE_TYPES },
  { key: 'address', label: 'Address', type: 'textarea', rows: 2 },
  { key: 'geo', label: 'Map location', type: 'place', hint: 'Used for the map preview and directions.' },
  {
    key: 'mapLink',
    label: 'Saved map link (optional)',
    type: 'url',
    placeholder: 'Pin you have already saved',
  },
  { key: 'contact', label: 'Venue contact' },
  { key: 'phone', label: 'Phone', type: 'tel' },
  { key: 'email', label: 'Email', type: 'email' },
  { key: 'perms', label: 'Equipment rules', type: 'matrix', items: [...PERMS] },
  {
    key: 'rules',
    label: 'Other rules & restrictions',
    type: 'textarea',
    rows: 4,
    placeholder: 'e.g. No filming in the lobby after 6pm. Floor protection required.',
  },
  { key: 'permit', label: 'Filming permit', type: 'select', options: ['Unknown', 'Not needed', 'Required'] },
  {
    key: 'permitNotes',
    label: 'Permit / insurance requirements',
    type: 'textarea',
    rows: 2,
    placeholder: 'e.g. £5m public liability, certificate 7 days ahead',
  },
  {
    key: 'access',
    label: 'Access & hours',
    type: 'textarea',
    rows: 2,
    placeholder: 'e.g. Load-in 7am via rear gate, quiet after 9pm',
  },
  { key: 'parking', label: 'Parking & loading', wide: true },
  { key: 'hospital', label: 'Nearest A&E / hospital', placeholder: 'For the call sheet', wide: true },
  { key: 'power', label: 'Power available', wide: true },
  {
    key: 'checked',
    label: 'Rules last confirmed',
    type: 'date',
    hint: 'Set the date you last checked these rules with the venue.',
  },
  { key: 'notes', label: 'Notes', type: 'textarea' },
];

/**
 * A venue without an id opens the form for adding, even if some of its fields are already filled
 * in.
 */
export function editVenue(venue: Partial<Venue> = {}): void {
  // `tidy` fills both variables and `onSaved` reads them, so they carry the state from before the
  // save to after it. For a new venue `before` stays undefined, which is how `onSaved` tells an
  // addition from an edit.
  let before: Venue | undefined;
  let address = '';
  openRecordForm('venues', venue, {
    title: venue.id ? 'Edit venue' : 'Add venue',
    fields: FIELDS,
    tidy(record, stored) {
      before = stored;
      address = record.address ?? '';
    },
    // An edit may have to pass its new address on to bookings. An addition may be hidden by the
    // current search, so `search.clear` goes along to reveal it.
    onSaved: id => (before ? carryAddress(before, address) : void showIfHidden('venues', id, search.clear)),
    onDeleted: () => show(),
  });
}

/** Copies a corrected address to the venue's bookings that still have the old one. Custom addresses are left alone. */
function carryAddress({ id, address = '' }: Venue, corrected: string): void {
  const old = address.trim();
  // Without the first check, a venue that had no address would match bookings whose address is
  // blank. The second ignores a change in outer spaces: ' 1 Mill Road' to '1 Mill Road' touches no
  // booking.
  if (!old || old === corrected.trim()) return;
  // Compares trimmed text, so outer spaces don't make an address count as custom. A booking
  // without an address is undefined here and doesn't match.
  const holdsOld = (booking: Booking): boolean => booking.venueId === id && booking.address?.trim() === old;
  // Removing the venue's address counts as a correction too: `corrected` is then empty, and the
  // bookings that held the old address are emptied with it.
  changeRecords('bookings', holdsOld, booking => (booking.address = corrected));
}
