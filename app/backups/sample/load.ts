/** Fills the device with a freelancer's made-up work, so that every page can be tried before there is any of one's own. */
import { todayISO } from '../../core/base/dates';
import { db } from '../../core/store/database';
import { draftOf, type Database, type Draft, type Profile, type Stored } from '../../core/store/model';
import { putInPlace } from '../../core/store/restore';
import { normalise } from '../../core/store/shape';
import { newestOf } from '../../core/store/stamps';
import { bookingSet } from './bookings';
import { shiftSet } from './hours';
import { withId } from './ids';
import { crewSet, gearSet, JOB_TITLE, kitSet, PLACEHOLDERS, policySet, venueSet } from './resources';

/** The lists that it replaces whole. Timecode logs, templates, prices and roles stay. */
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

/** Whoever gave their own name or number keeps it. */
const sampleProfile = (own: Profile): Profile => {
  const given = Object.entries(own).filter(([, value]) => value);
  return { ...own, ...PLACEHOLDERS, ...Object.fromEntries(given), title: JOB_TITLE };
};

/** Replaces the person's records, as one change. A linked device ends with the set, too, and not with both. */
export function loadSample(): boolean {
  const at = Date.now();
  const held = newestOf(db);
  const { shifts, ...set } = draftOf(sampleSet(todayISO()));
  for (const records of Object.values<Draft<Stored>[]>(set))
    for (const record of records) record.updatedAt = at;
  for (const { board } of set.bookings) if (board) board.updatedAt = at;
  const profile = { ...sampleProfile(db.profile), updatedAt: at };
  return putInPlace(draftOf(normalise({ ...db, ...set, shifts, profile })), held, at);
}
