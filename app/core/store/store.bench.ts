/** Measures the store, with a database near the localStorage quota, against the unavoidable JSON and storage work. */
import { expect, test } from 'vitest';
import { compare, report } from '../../../test/bench';
import { DATABASE } from '../keys';
import { changeRecord, db, replace, serialize, subscribe } from './database';
import { bigCopy } from './fixtures/big-copy';
import { normalise } from './shape';
import { watchOtherWindows } from './windows';

const copy = normalise(bigCopy());

test('one change', async () => {
  replace(copy);
  const id = db.bookings[100]?.id;
  let turn = 0;
  let notified = 0;
  subscribe(() => notified++);
  const change = async (): Promise<void> => {
    changeRecord('bookings', id, booking => void (booking.notes = `Change ${turn++}`));
    await Promise.resolve(); // The write is a microtask.
  };
  const store = (): void => localStorage.setItem(DATABASE, JSON.stringify(db));
  const ratio = await compare(change, store, 15);
  expect(notified).toBe(turn);
  expect(localStorage.getItem(DATABASE)).toBe(serialize());
  report('A change notified and written, against storing the same data', ratio, 1.3);
});

test('another window’s save', async () => {
  // Not earlier: the changes above leave no time for timers, so the store would take them for a pause and put off writing.
  watchOtherWindows();
  const theirs = structuredClone(copy);
  for (const booking of theirs.bookings.slice(0, 20))
    Object.assign(booking, { notes: 'Changed there', updatedAt: Date.now() });
  const newValue = JSON.stringify(theirs);
  const receive = (): void => {
    replace(copy);
    dispatchEvent(new StorageEvent('storage', { key: DATABASE, newValue }));
  };
  const ratio = await compare(receive, () => JSON.stringify(JSON.parse(newValue)), 15);
  expect(db.bookings[7]?.notes).toBe('Changed there');
  report('Another window’s save taken in, against reading and writing it once', ratio, 3);
});
