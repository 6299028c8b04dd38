/*
 * Checks that slots return entries by order number, and that a lazy slot can recover after a
 * failed load. The second test loads twice, offline and then online, and the log of fetches shows
 * what ran again.
 */
import { expect, test } from 'vitest';
import { lazySlot, slot } from './slot';

test('entries come in their declared order, not the order they were added in', () => {
  const tiles = slot<string>();
  tiles.add(100, 'last');
  const remove = tiles.add(20, 'second');
  tiles.add(3, 'first');
  expect(tiles.entries()).toEqual(['first', 'second', 'last']);
  remove();
  expect(tiles.entries()).toEqual(['first', 'last']);
});

test('a lazy slot retries only the entry that failed, and keeps the order', async () => {
  const blocks = lazySlot<string>();
  const fetched: string[] = [];
  let online = false;
  blocks.add(20, async () => (fetched.push('money'), 'money'));
  blocks.add(10, async () => {
    if (!online) throw new Error('offline');
    return 'budget';
  });
  await expect(blocks.load()).rejects.toThrow('offline');
  online = true;
  await blocks.load();
  expect(blocks.entries()).toEqual(['budget', 'money']);
  // One "money" after two loads shows that the entry that succeeded wasn't fetched twice.
  expect(fetched).toEqual(['money']);
});
