/** Loads sample data, so that a new user can try every page. */
import { todayISO } from '../../core/base/dates';
import { db, fillSetting } from '../../core/store/database';
import { draftOf, type Database, type Draft, type Profile, type Stored } from '../../core/store/model';
import { replaceOnAllDevices } from '../../core/store/restore';
import { normalise } from '../../core/store/shape';
import { newestOf } from '../../core/store/stamps';
import { sampleBookings } from './bookings';
import { sampleShifts } from './hours';
import { withNewId } from './ids';
import { SAMPLE_PROFILE } from './replace';
import { sampleCrew, sampleGear, sampleKits, samplePolicies, sampleVenues } from './resources';

/** The lists that sample data replaces. Timecode logs, templates, prices and roles are kept. */
type SampleSet = Pick<Database, 'bookings' | 'crew' | 'gear' | 'kits' | 'venues' | 'insurance' | 'shifts'>;

function sampleSet(today: string): SampleSet {
  const [gear, crew, venues] = [sampleGear(today), sampleCrew(), sampleVenues(today)];
  const bookings = sampleBookings(today, { gear, crew, venues });
  return {
    bookings: Object.values(bookings),
    crew: Object.values(crew),
    gear: Object.values(gear),
    kits: sampleKits(gear).map(withNewId),
    venues: Object.values(venues),
    insurance: samplePolicies(today).map(withNewId),
    shifts: sampleShifts(today, bookings).map(withNewId),
  };
}

/** Fills the profile's empty fields with placeholders, and sets the job title. */
const sampleProfile = (own: Profile): Profile => {
  const given = Object.entries(own).filter(([, value]) => value);
  return { ...own, ...SAMPLE_PROFILE, ...Object.fromEntries(given), title: SAMPLE_PROFILE.title };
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
  const loaded = replaceOnAllDevices(draftOf(normalise({ ...db, ...set, shifts })), held, at);
  // On a new phone that is linked later, the placeholders must not replace the user's real profile.
  return loaded && fillSetting('profile', profile => void Object.assign(profile, sampleProfile(profile)));
}
