/** Loads sample data, so that a new user can try every page. */
import { todayISO } from '../../core/base/dates';
import { db } from '../../core/store/database';
import { draftOf, type Database, type Draft, type Profile, type Stored } from '../../core/store/model';
import { replaceOnAllDevices } from '../../core/store/restore';
import { normalise } from '../../core/store/shape';
import { newestOf } from '../../core/store/stamps';
import { bookingSet } from './bookings';
import { shiftSet } from './hours';
import { withId } from './ids';
import { crewSet, gearSet, JOB_TITLE, kitSet, PLACEHOLDERS, policySet, venueSet } from './resources';

/** The lists that sample data replaces. Timecode logs, templates, prices and roles are kept. */
type SampleSet = Pick<Database, 'bookings' | 'crew' | 'gear' | 'kits' | 'venues' | 'insurance' | 'shifts'>;

function sampleSet(today: string): SampleSet {
  const [gear, crew, venues] = [gearSet(today), crewSet(), venueSet(today)];
  const bookings = bookingSet(today, { gear, crew, venues });
  return {
    bookings: Object.values(bookings),
    crew: Object.values(crew),
    gear: Object.values(gear),
    kits: kitSet(gear).map(withId),
    venues: Object.values(venues),
    insurance: policySet(today).map(withId),
    shifts: shiftSet(today, bookings).map(withId),
  };
}

/** Fills the profile's empty fields with placeholders, and sets the job title. */
const sampleProfile = (own: Profile): Profile => {
  const given = Object.entries(own).filter(([, value]) => value);
  return { ...own, ...PLACEHOLDERS, ...Object.fromEntries(given), title: JOB_TITLE };
};

/**
 * Replaces the user's records, here and on linked devices.
 * @returns false if it doesn't fit: nothing was changed, and the user has been told
 */
export function loadSample(): boolean {
  const at = Date.now();
  const held = newestOf(db);
  const { shifts, ...set } = draftOf(sampleSet(todayISO()));
  for (const records of Object.values<Draft<Stored>[]>(set))
    for (const record of records) record.updatedAt = at;
  for (const { board } of set.bookings) if (board) board.updatedAt = at;
  const profile = { ...sampleProfile(db.profile), updatedAt: at };
  return replaceOnAllDevices(draftOf(normalise({ ...db, ...set, shifts, profile })), held, at);
}
