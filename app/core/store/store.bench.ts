/** The store with a database near the device's ceiling, against what it can't do without. */
import { beforeAll, expect, test } from 'vitest';
import { compare, report } from '../../../test/bench';
import { DATABASE } from '../keys';
import { changeRecord, db, replace, serialize, subscribe } from './database';
import { bigCopy } from './fixtures/big-copy';
import { normalise } from './shape';
import { hearOtherWindows } from './windows';

const copy = normalise(bigCopy());

beforeAll(hearOtherWindows);

test('one change', async () => {
  replace(copy);
  const id = db.bookings[100]?.id;
  let turn = 0;
  let told = 0;
  subscribe(() => told++);
  const change = async (): Promise<void> => {
    changeRecord('bookings', id, booking => void (booking.notes = `Change ${turn++}`));
    await Promise.resolve(); // the write stands at the end of the task
  };
  const store = (): void => localStorage.setItem(DATABASE, JSON.stringify(db));
  const ratio = await compare(change, store, 15);
  expect(told).toBe(turn);
  expect(localStorage.getItem(DATABASE)).toBe(serialize());
  report('A change told and written, against storing the same data', ratio, 1.3);
});

test('another window’s save', async () => {
  const theirs = structuredClone(copy);
  for (const booking of theirs.bookings.slice(0, 20))
    Object.assign(booking, { notes: 'Changed there', updatedAt: Date.now() });
  const newValue = JSON.stringify(theirs);
  const hear = (): void => {
    replace(copy);
    dispatchEvent(new StorageEvent('storage', { key: DATABASE, newValue }));
  };
  const ratio = await compare(hear, () => JSON.stringify(JSON.parse(newValue)), 15);
  expect(db.bookings[7]?.notes).toBe('Changed there');
  report('Another window’s save taken in, against reading and writing it once', ratio, 3);
});
