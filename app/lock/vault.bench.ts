/** Measures how much time rewriting the vault adds to saving a change. */
import { expect, test } from 'vitest';
import { compare, mainThreadTime, report } from '../../test/bench';
import { DATABASE } from '../core/keys';
import { changeRecord, db, replace, serialize } from '../core/store/database';
import { bigCopy } from '../core/store/fixtures/big-copy';
import { normalise } from '../core/store/shape';
import { setPin } from './pin';
import { vaultIsCurrent, writeVault } from './vault';

test('a change with the rewrite of the vault', async () => {
  localStorage.clear();
  const copy = normalise(bigCopy());
  // Scales the three lists towards 1.5 million characters: a copy of 3 million gives 0.5, so half
  // of each list stays.
  const share = 1_500_000 / JSON.stringify(copy).length;
  const shorten = <T>(list: readonly T[]): T[] => list.slice(0, Math.round(list.length * share));
  replace({ ...copy, bookings: shorten(copy.bookings), logs: shorten(copy.logs), gear: shorten(copy.gear) });
  // With 0 digits the ratio may be off by less than 0.5, which is enough for a rough size.
  expect(serialize().length / 1_500_000).toBeCloseTo(1, 0);
  // Without a data key `writeVault` returns at once, and nothing would be measured.
  await setPin('2468');

  let turn = 0;
  const change = async (): Promise<void> => {
    // The counter makes each note new, so `writeVault` can't stop early at an unchanged text.
    changeRecord('bookings', db.bookings[0]?.id, booking => void (booking.notes = `Change ${turn++}`));
    await writeVault();
  };
  // Chromium skips the write of an unchanged value.
  const store = (): void => localStorage.setItem(DATABASE, JSON.stringify({ ...db, turn: turn++ }));
  const ratio = await compare(change, store, 15, undefined, mainThreadTime);
  // Confirms that the last change really reached the vault.
  expect(vaultIsCurrent()).toBe(true);
  report('A change with the vault’s rewrite, against storing the same 1.5 MB', ratio, 5);
  localStorage.clear();
});
