import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { changePart, changeRecord, db, replace, setSealed } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import { mergeDb } from '../../core/store/merge';
import { blank, type Booking, type SceneStrip } from '../../core/store/model';
import type { CrewDocument } from '../documents/crew';
import { applyBooking } from './booking';
import { shoot } from './fixtures/shoot';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2031, 3, 21, 9) });
  // Node has no localStorage, and a sealed store doesn't write to it.
  setSealed(true);
  replace(blank());
});
afterEach(() => void vi.useRealTimers());

const UPDATE = shoot({
  made: Date.UTC(2031, 3, 21, 12),
  crew: [{ name: 'Zoe Hart', role: 'Runner', call: '8:00' }, { name: 'Ben Cole' }],
  shots: [{ text: 'Gulls' }, { text: 'Ropes' }],
  schedule: [{ date: '2031-05-12', time: '9:00', item: 'Boats' }],
  scenes: [{ n: 1, items: [{ scene: '1', set: 'QUAY' }, { scene: '2', set: 'BOAT' }, { banner: 'Lunch' }] }],
});

/** Lets a minute pass, takes the link, and lets another minute pass. */
function take(link: CrewDocument): void {
  vi.advanceTimersByTime(60_000);
  applyBooking(link);
  vi.advanceTimersByTime(60_000);
}

const onlyBooking = (): Booking => db.bookings[0]!;

test('an update that two devices take adds each line once, and keeps what was entered in it', () => {
  take(shoot());
  const synced = structuredClone(db);
  const { id } = onlyBooking();

  take(UPDATE);
  changeRecord('bookings', id, ({ hires, shots }) => {
    hires![0]!.rate = '250';
    shots![0]!.done = true;
  });
  changePart(id, 'board', board => {
    (board!.list![1] as { notes: string }).notes = 'Tide';
    return board!;
  });
  const other = structuredClone(db);

  replace(synced);
  // The producer has opened the link's sheet again.
  take({ ...UPDATE, made: UPDATE.made + 1 });
  const [merged] = mergeDb(db, other).bookings;
  expect(merged?.hires).toMatchObject([{ name: 'Zoe Hart', rate: '250' }, { name: 'Ben Cole' }]);
  expect(merged?.shots).toMatchObject([{ text: 'Gulls', done: true }, { text: 'Ropes' }]);
  expect(merged?.callSheet?.schedule).toMatchObject([{ item: 'Boats' }]);
  const scenes = merged?.board?.list?.filter((strip): strip is SceneStrip => strip.type === 'scene');
  expect(scenes).toMatchObject([{ scene: '1' }, { scene: '2', notes: 'Tide' }]);
  expect(merged?.board?.list).toHaveLength(5);
});

test('a line that is deleted and taken again keeps what another device has entered meanwhile', () => {
  take(shoot());
  take(UPDATE);
  const synced = structuredClone(db);
  const { id } = onlyBooking();

  changeRecord('bookings', id, ({ hires }) => void hires!.shift());
  vi.advanceTimersByTime(60_000);
  const typedAt = Date.now();
  take(UPDATE);
  const other = structuredClone(db);

  replace(synced);
  vi.setSystemTime(typedAt);
  changeRecord('bookings', id, ({ hires }) => void (hires![0]!.rate = '250'));
  expect(mergeDb(db, other).bookings[0]?.hires).toMatchObject([{ rate: '250' }, { name: 'Ben Cole' }]);
});

test('a damaged stripboard holds up no update', () => {
  take(shoot());
  changeRecord('bookings', onlyBooking().id, booking => void (booking.board = { list: [null] } as never));
  take(UPDATE);
  expect(onlyBooking().board?.list).toHaveLength(5);
});

test('two equal lines have ids of their own, also after one of them was deleted', () => {
  take(shoot());
  const link = shoot({ shots: [{ text: 'Wide' }, { text: 'Wide' }] });
  take(link);
  changeRecord('bookings', onlyBooking().id, ({ shots }) => void shots!.shift());
  take(link);
  expect(new Set(onlyBooking().shots?.map(({ id }) => id)).size).toBe(2);
});

const HALL = { venue: 'Town Hall', address: '2 High St, Perth' };

test.each([
  ['first', {}],
  ['second', {}],
  ['second', { venueId: undefined }],
])('of two episodes at one venue, the %s moves away and back without the other one', (moving, olderMark) => {
  take(shoot({ ref: 'first' }));
  take(shoot({ ref: 'second' }));
  const [old] = db.venues;
  for (const { id } of db.bookings)
    changeRecord('bookings', id, ({ shared }) => void Object.assign(shared!, olderMark));
  const placeOf = (ref: string) => {
    const booking = db.bookings.find(({ shared }) => shared?.ref === ref);
    return [db.venues.find(({ id }) => id === booking?.venueId)?.name, booking?.address];
  };

  take(shoot({ ref: moving, location: HALL }));
  expect(placeOf(moving)).toEqual(['Town Hall', '2 High St, Perth']);
  expect(placeOf(moving === 'first' ? 'second' : 'first')).toEqual(['Pier 4', '1 Quay St, Leith']);
  expect(db.venues).toMatchObject([old, { name: 'Town Hall', hospital: '' }]);

  take(shoot({ ref: moving }));
  expect(placeOf(moving)).toEqual(['Pier 4', '1 Quay St, Leith']);
  expect(db.venues).toHaveLength(2);
});

test('two devices that take a move make one venue, and what was entered in it stays', () => {
  take(shoot());
  const synced = structuredClone(db);
  const move = shoot({ location: HALL });
  take(move);
  const id = onlyBooking().venueId!;
  changeRecord('venues', id, venue => void (venue.contact = 'Ask for Jo'));
  const other = structuredClone(db);

  replace(synced);
  take(move);
  const merged = mergeDb(db, other);
  expect(merged.bookings).toMatchObject([{ venueId: id }]);
  expect(merged.venues).toMatchObject([{ name: 'Pier 4' }, { id, contact: 'Ask for Jo' }]);

  // After a deletion, the link makes the venue afresh. A device that hasn't synced yet doesn't fill in the old contact.
  remove('venues', id);
  take(move);
  expect(mergeDb(db, other).venues[1]).toMatchObject({ id, name: 'Town Hall' });
  expect(mergeDb(db, other).venues[1]).not.toHaveProperty('contact');
});
