/*
 * Checks which edits turn a sent call sheet into a changed one. Each test that sends puts fixtures
 * in the store, marks booking `one` as sent through the real `markSent`, edits a stored record and
 * reads the state again. The edit helpers write straight to the store and leave the sheet's
 * `editedAt` alone unless a test passes it, so most results rest on the fingerprints. Other tests
 * pin the timestamp fallback and the stored form of the fingerprint. The store and the venue
 * detail list are shared between tests, so both have to be put back.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { editedNow } from '../../bookings/edited-now';
import { VENUE_DETAILS } from '../../core/base/venue-details';
import { byId, changePart, changeRecord, changeSetting, replace } from '../../core/store/database';
import {
  blank,
  type Board,
  type Booking,
  type CallSheet,
  type Draft,
  type SceneStrip,
} from '../../core/store/model';
import { savePlace } from '../../field/defaults';
import { ONE_DAY, shoots } from './fixtures/shoots';
import { markSent } from './send';
import { sentPrint, sheetState, type SheetState } from './state';

beforeEach(() => {
  // Only `Date` is faked, so real timers keep running. The clock stands still until a test moves
  // it.
  vi.useFakeTimers({ toFake: ['Date'] });
  replace(shoots(ONE_DAY));
});
afterEach(() => vi.useRealTimers());

/**
 * Reads the booking from the store on each call, so it sees the edits made since the last one.
 */
const state = (): SheetState => sheetState(byId('bookings', 'one') as Booking);
const edit = (change: (booking: Draft<Booking>) => unknown): boolean =>
  changeRecord('bookings', 'one', booking => void change(booking));
/**
 * Merges into the stored sheet and keeps its sent marks, unless `fields` overwrites them.
 */
const editSheet = (fields: Draft<CallSheet>): boolean =>
  edit(booking => (booking.callSheet = { ...booking.callSheet, ...fields }));
const editVenue = (fields: object): boolean =>
  changeRecord('venues', 'mill', venue => void Object.assign(venue, fields));
/**
 * Takes the number in the strip's id: "1" edits `scene-1` and leaves the other strips as they are.
 */
const editScene = (number: string, fields: Partial<SceneStrip>): boolean =>
  changePart('one', 'board', board => ({
    ...board,
    list: board?.list?.map(strip => (strip.id === `scene-${number}` ? Object.assign(strip, fields) : strip)),
  }));
/**
 * Replaces the name throughout the board's JSON, in the cast list and the scenes alike, so the
 * cast numbers stay the same. "1 Barista · 3 Customer" becomes "1 Roaster · 3 Customer", which
 * `sentCast` notices and `sentHash` does not, as scene rows hold only numbers.
 */
const renameCast = (from: string, to: string): boolean =>
  changePart('one', 'board', board => JSON.parse(JSON.stringify(board).replaceAll(from, to)) as Draft<Board>);

/**
 * Moves the clock on by a second after sending. A stamp has to be later than `sentAt` to count as
 * an edit, and with the clock standing still a new one would equal it.
 */
function send(): void {
  markSent('one');
  expect(state()).toBe('sent');
  vi.setSystemTime(Date.now() + 1000);
}

// A version or a switched-off section is not content, but a schedule line is, even a blank one.
// The last row has no fingerprints, so timestamps alone decide it.
test.each<[CallSheet | undefined, SheetState]>([
  [undefined, 'none'],
  [{ version: 3, include: { kit: false } }, 'none'],
  [{ dress: 'Black' }, 'draft'],
  [{ schedule: [{ id: 'blank' }] }, 'draft'],
  [{ sentAt: 5000 }, 'sent'],
])('a sheet of %j is "%s"', (callSheet, expected) =>
  expect(sheetState({ ...ONE_DAY, callSheet })).toBe(expected),
);

// The rows marked "changed" alter something a fingerprint covers. The others alter something the
// sheet doesn't show: the crew part of `sentPrint`, for example, holds phone numbers but no rates.
test.each<[string, () => unknown, SheetState]>([
  ['a person’s phone number', () => changeRecord('crew', 'ben', ben => void (ben.phone = '1')), 'changed'],
  [
    'a person declining',
    () => edit(booking => (booking.crewStatus = { dev: 'declined', ana: 'declined' })),
    'changed',
  ],
  ['the producer’s number', () => changeSetting('profile', profile => void (profile.phone = '1')), 'changed'],
  ['the booking’s end', () => edit(booking => (booking.end = '20:00')), 'changed'],
  ['a person’s rate', () => changeRecord('crew', 'ben', ben => void (ben.rate = 400)), 'sent'],
  [
    'a person confirming',
    () => edit(booking => (booking.crewStatus = { dev: 'declined', ana: 'confirmed' })),
    'sent',
  ],
  [
    'the call time of someone who declined',
    () => edit(booking => (booking.crewCall = { ana: '07:00', dev: '05:00' })),
    'sent',
  ],
  ['a scene’s set', () => editScene('1', { set: 'Quay' }), 'changed'],
  ['a cast member’s name', () => renameCast('Barista', 'Roaster'), 'changed'],
  ['a scene’s notes', () => editScene('1', { notes: 'Bring steam' }), 'sent'],
  ['a scene that is not scheduled', () => editScene('3', { set: 'Quay' }), 'sent'],
  ['the name of someone in no scheduled scene', () => renameCast('Owner', 'Founder'), 'sent'],
  [
    'a contact who has only an e-mail address',
    () => edit(booking => booking.stakeholders?.push({ email: 'accounts@example.com' })),
    'sent',
  ],
  ['the booking’s stage', () => edit(booking => (booking.status = 'Prepped')), 'sent'],
])('after sending, a change of %s', (_, change, expected) => {
  send();
  change();
  expect(state()).toBe(expected);
});

test.each<[string, () => unknown]>([
  ['scenes', () => changePart('one', 'board', board => ({ ...board, cast: [] }))],
  ['sun', () => editVenue({ geo: { lat: 50, lon: 0 } })],
  ['rules', () => editVenue({ rules: 'No drones' })],
  ['contacts', () => edit(booking => (booking.stakeholders = []))],
  ['kit', () => edit(booking => (booking.gearQty = { light: 2 }))],
  ['notes', () => edit(booking => (booking.notes = 'New'))],
])('a change to the %s counts only while the sheet includes them', (flag, change) => {
  // Both passes run within one test, so the fixtures are put back before each. Otherwise the
  // second pass would start with the change already made.
  const states = [true, false].map(included => {
    replace(shoots(ONE_DAY));
    editSheet({ include: { [flag]: included } });
    send();
    change();
    return state();
  });
  expect(states).toEqual(['changed', 'sent']);
});

// With the venue's own position removed, the saved place stands in for it. `sentPrint` counts a
// position only when it is the venue's, so moving from one hemisphere to the other leaves the hash
// alone.
test('the device’s own location, which other devices don’t share, changes nothing', () => {
  editVenue({ geo: null });
  savePlace({ lat: 51, lon: 0 });
  send();
  savePlace({ lat: -34, lon: 151 });
  expect(state()).toBe('sent');
});

test('a sheet edited on a device whose clock runs ahead reads as sent, until the next edit', () => {
  // Five minutes ahead, far more than the second that `send` adds. The last edit therefore reads
  // as changed only if `editedNow` returns a stamp later than the stored one, not just the present
  // time.
  const ahead = Date.now() + 300_000;
  editSheet({ editedAt: ahead });
  edit(booking => (booking.board = { ...booking.board, updatedAt: ahead }));
  send();
  editSheet({ editedAt: editedNow(byId('bookings', 'one')?.callSheet) });
  expect(state()).toBe('changed');
});

test('without fingerprints any edit of the board counts, but not a restore, which only renews its timestamp', () => {
  send();
  editSheet({ sentHash: undefined, sentCast: undefined });
  // `boardTime` prefers `editedAt`, so the board's time is 1000, long before the sending, although
  // `updatedAt` is new.
  edit(booking => (booking.board = { ...booking.board, editedAt: 1000, updatedAt: Date.now() }));
  expect(state()).toBe('sent');
  // Both timestamps are left out, so the later time that makes the sheet read as changed is the
  // one `changePart` sets.
  changePart('one', 'board', board => ({ cast: board?.cast, list: board?.list }));
  expect(state()).toBe('changed');
});

// The literal hashes stand for those already stored with sent sheets. Reordering or adding an
// entry in `sentPrint` changes them, and would mark sent sheets as changed. The second case has
// lines on both sides of midnight, which are sorted by date and time before hashing.
test('the stored fingerprint of an unchanged sheet stays the same in every version of the app', () => {
  const details = { access: 'Side door', parking: 'Yard', hospital: 'Royal Infirmary', rules: 'No haze' };
  replace({ ...blank(), venues: [{ id: 'mill', name: 'Old mill', ...details }] });
  expect(sentPrint({ id: 'b', title: 'Film', date: '2031-06-10', venueId: 'mill' })).toBe('1nvuqkn');
  const schedule = [
    { id: 'first', time: '20:00', item: 'First scene' },
    { id: 'last', time: '00:30', item: 'Last scene' },
  ];
  const night = { id: 'b', title: 'Film', date: '2031-06-10', start: '19:00', callSheet: { schedule } };
  expect(sentPrint(night)).toBe('wljizp');
});

test('a venue detail that sheets start to show later marks none as changed until it is filled', () => {
  // This is the list the app itself uses, so the added entry has to be removed when the test ends,
  // even if it fails.
  const details = VENUE_DETAILS as unknown as object[];
  send();
  details.unshift({ key: 'permitNotes', label: 'Permit' });
  onTestFinished(() => void details.shift());
  expect(state()).toBe('sent');
  editVenue({ permitNotes: 'At the gate' });
  expect(state()).toBe('changed');
});
