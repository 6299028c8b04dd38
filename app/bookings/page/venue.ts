/** The Venue block: the venue's rules, and warnings about equipment that it restricts. */
import { h } from '../../core/base/element';
import { byId } from '../../core/store/database';
import type { Booking } from '../../core/store/model';
import { block, titleRow } from '../../core/ui/block';
import { button } from '../../core/ui/components';
import { mapButtons } from '../../core/ui/map';
import { openVenue } from '../../resources/venues/navigation';
import { chips } from '../../resources/venues/rule-chips';
import { venueWarnings } from '../../resources/venues/rules';

/** How many lines of the venue's free-text rules are shown. */
const LINES = 3;

export function venueBlock(booking: Booking): HTMLElement | null {
  // Finds nothing if the booking has no venue or the venue has been deleted. The page then simply
  // has no Venue block.
  const venue = byId('venues', booking.venueId);
  if (!venue) return null;
  const { name, rules = '', access } = venue;
  // Equipment that has been deleted is left out, so the warnings are about items that still exist.
  const items = (booking.gear ?? []).flatMap(id => byId('gear', id) ?? []);
  // The text is trimmed first, so blank lines at the top do not use up the limit. Blank lines
  // further down do, because they are removed only after the cut: “A”, a blank line, “B” and “C”
  // show just A and B.
  const ownRules = rules
    .trim()
    .split('\n')
    .slice(0, LINES)
    .filter(line => line.trim());
  return block(
    { title: 'Venue', id: 'bk-venue' },
    titleRow(
      h('b', null, name),
      button('Rules & details →', () => openVenue(venue.id), 'ghost small'),
    ),
    venueWarnings(venue, items).map(({ text }) => h('p', { class: 'warn' }, `⚠ ${text}`)),
    chips(venue),
    ownRules.length > 0 &&
      h(
        'div',
        { class: 'own-rules' },
        ownRules.map(rule => h('p', null, rule)),
      ),
    access && h('p', { class: 'as-typed' }, `Access: ${access}`),
    mapButtons(venue),
  );
}
