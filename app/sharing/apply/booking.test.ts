import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { changePart, changeRecord, db, replace, setSealed } from '../../core/store/database';
import { mergeDb } from '../../core/store/merge';
import { blank, type SceneStrip } from '../../core/store/model';
import { applyBooking } from './booking';
import { shoot } from './fixtures/shoot';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2031, 3, 21, 9) });
  // Node has no localStorage, and a sealed store doesn't write to it.
  setSealed(true);
});
afterEach(() => void vi.useRealTimers());

const UPDATE = shoot({
  made: Date.UTC(2031, 3, 21, 12),
  crew: [{ name: 'Zoe Hart', role: 'Runner', call: '8:00' }, { name: 'Ben Cole' }],
  shots: [{ text: 'Gulls' }, { text: 'Ropes' }],
  schedule: [{ date: '2031-05-12', time: '9:00', item: 'Boats' }],
  scenes: [{ n: 1, items: [{ scene: '1', set: 'QUAY' }, { scene: '2', set: 'BOAT' }, { banner: 'Lunch' }] }],
});

test('an update that two devices take adds each line once, and keeps what was entered in it', () => {
  replace(blank());
  applyBooking(shoot());
  const synced = structuredClone(db);
  const id = synced.bookings[0]!.id;
  const takeLater = (): void => {
    vi.advanceTimersByTime(60_000);
    applyBooking(UPDATE);
    vi.advanceTimersByTime(60_000);
  };

  takeLater();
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
  takeLater();
  const [merged] = mergeDb(db, other).bookings;
  expect(merged?.hires).toMatchObject([{ name: 'Zoe Hart', rate: '250' }, { name: 'Ben Cole' }]);
  expect(merged?.shots).toMatchObject([{ text: 'Gulls', done: true }, { text: 'Ropes' }]);
  expect(merged?.callSheet?.schedule).toMatchObject([{ item: 'Boats' }]);
  const scenes = merged?.board?.list?.filter((strip): strip is SceneStrip => strip.type === 'scene');
  expect(scenes).toMatchObject([{ scene: '1' }, { scene: '2', notes: 'Tide' }]);
  expect(merged?.board?.list).toHaveLength(5);
});

test('a line that was deleted comes back with an id of its own when the same link is taken again', () => {
  replace(blank());
  const link = shoot({ shots: [{ text: 'Wide' }, { text: 'Wide' }] });
  applyBooking(link);
  const { id } = db.bookings[0]!;
  changeRecord('bookings', id, ({ shots }) => void shots!.shift());
  applyBooking(link);
  expect(new Set(db.bookings[0]?.shots?.map(shot => shot.id)).size).toBe(2);
});
