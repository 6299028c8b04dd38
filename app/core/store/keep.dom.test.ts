import { expect, test, vi } from 'vitest';
import { upsert } from './database';
import { keepData } from './keep';

test('the browser is asked to keep the data once there is some', async () => {
  vi.spyOn(navigator.storage, 'persisted').mockResolvedValue(false);
  const persist = vi.spyOn(navigator.storage, 'persist').mockResolvedValue(true);
  keepData();
  await Promise.resolve();
  expect(persist).not.toHaveBeenCalled();
  upsert('crew', { id: 'a' });
  upsert('crew', { id: 'b' });
  await expect.poll(() => persist).toHaveBeenCalledOnce();
});
