/** Clash and venue warnings shown beside the crew, kits, equipment and venue in the booking form. */
import { byId, db } from '../../core/store/database';
import type { Booking, GearItem } from '../../core/store/model';
import { crewUse, gearClash, gearUse, overlaps } from '../../core/store/queries';
import type { FieldNotes } from '../../core/ui/form/field';
import { PERM_LABEL, restrictionOn, venueWarnings } from '../../resources/venues/rules';

const alsoOn = (others: Booking[]): string | false =>
  others.length > 0 && `⚠ also on: ${others.map(({ title }) => title ?? '').join(', ')}`;

/** @param booking the form's current, unsaved values */
export function pickNotes(booking: Booking): FieldNotes {
  // Holds only keys that have something to warn about: `note` drops the false and undefined texts,
  // joins the rest with line breaks, and sets no entry when nothing is left.
  const notes = new Map<string, string>();
  const note = (key: string, ...texts: (string | false | undefined)[]): void => {
    const text = texts.filter(Boolean).join('\n');
    if (text) notes.set(key, text);
  };
  // The booking in the form may also be in the store, so it is left out by id. Otherwise a saved
  // booking would clash with itself.
  const sameDays = (others: Booking[] = []): Booking[] =>
    others.filter(other => other.id !== booking.id && overlaps(booking, other));
  const ofCrew = crewUse();
  const ofGear = gearUse();
  // A kit is checked with its own quantities in place of the form's, since it has yet to be
  // picked. `gearClash` is only asked about an item that another booking uses on overlapping days.
  const clash = (id: string, { gearQty }: Pick<Booking, 'gearQty'>): Booking[] =>
    sameDays(ofGear.get(id)).length ? gearClash({ ...booking, gearQty }, id) : [];

  // A crew member who declined the other booking is free, so that booking gives no warning.
  for (const { id } of db.crew)
    note(
      `crew:${id}`,
      alsoOn(sameDays(ofCrew.get(id)).filter(other => other.crewStatus?.[id] !== 'declined')),
    );
  for (const kit of db.kits) {
    const short = (kit.gear ?? [])
      .filter(id => clash(id, kit).length)
      .map(id => byId('gear', id)?.name ?? '');
    note(`kits:${kit.id}`, short.length > 0 && `⚠ booked elsewhere: ${short.join(', ')}`);
  }
  const venue = byId('venues', booking.venueId);
  // Without a venue this gives undefined, which `note` skips.
  const barred = (item: GearItem): string | undefined => {
    const rule = venue && restrictionOn(item, venue);
    return rule && `⚠ ${PERM_LABEL[rule.level].toLowerCase()} at ${venue.name ?? ''}`;
  };
  for (const item of db.gear) note(`gear:${item.id}`, alsoOn(clash(item.id, booking)), barred(item));
  if (venue) {
    const picked = db.gear.filter(({ id }) => booking.gear?.includes(id));
    note('venueId', ...venueWarnings(venue, picked).map(({ text }) => `⚠ ${text}`));
  }
  return notes;
}
