import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { toasts } from '../../../test/dom';
import { cloud, markCloudKnown } from '../../core/store/cloud';
import { plugSync, setSealed, type SyncEngine } from '../../core/store/database';
import { linkBlockers } from '../slots';
import { ready } from './ready';

/** Calls `ready` with a sync that takes `syncTakes` ms. Returns a function that tells whether it has resolved. */
function wait(syncTakes: number): () => boolean {
  const sync = () => new Promise<void>(resolve => setTimeout(resolve, syncTakes));
  plugSync({ sync, schedulePush() {} } as SyncEngine);
  cloud.adapter = { id: 'webdav', label: 'WebDAV' };
  let done = false;
  void ready().then(() => (done = true));
  return () => done;
}

beforeEach(() => {
  vi.useFakeTimers();
  markCloudKnown();
});
afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

test('a quick sync is waited for without a word', async () => {
  const done = wait(500);
  await vi.advanceTimersByTimeAsync(499);
  expect(done()).toBe(false);
  await vi.advanceTimersByTimeAsync(500);
  expect([done(), toasts()]).toEqual([true, []]);
});

test('a slow sync is announced, and given up on after four seconds', async () => {
  const done = wait(60_000);
  await vi.advanceTimersByTimeAsync(800);
  expect([done(), toasts()]).toEqual([false, ['Checking your cloud storage first…']]);
  await vi.advanceTimersByTimeAsync(3200);
  expect(done()).toBe(true);
});

test('a walkthrough holds the link back, and so does a seal that begins during the sync', async () => {
  const release = linkBlockers.add(10, () => true);
  const done = wait(500);
  await vi.advanceTimersByTimeAsync(10_000);
  release();
  await vi.advanceTimersByTimeAsync(400);
  setSealed(true);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(done()).toBe(false);
  setSealed(false);
  await vi.advanceTimersByTimeAsync(400);
  expect(done()).toBe(true);
});
