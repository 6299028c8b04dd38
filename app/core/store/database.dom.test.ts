/** Tests the store against real localStorage and IndexedDB. */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { DAMAGED_DATABASE, DATABASE } from '../keys';
import { damagedCopy, markDamagedSaved } from './damaged';
import {
  changeRecord,
  db,
  deferSync,
  flush,
  RECORD_GONE,
  plugSync,
  redraw,
  reload,
  replace,
  retryUnsaved,
  revision,
  serialize,
  setSealed,
  subscribe,
  touch,
  unsavedReason,
  upsert,
} from './database';
import { kv, lsGet } from './device';
import { wasUnreadable } from './disk';
import { blank, type Database, type Draft } from './model';

/**
 * With nothing stored this returns null, so `crew(stored())` throws instead of passing for an
 * empty list.
 */
const stored = (): Draft<Database> => JSON.parse(lsGet(DATABASE) ?? 'null') as Draft<Database>;
const crew = (copy: Database): string => copy.crew.map(({ id }) => id).join(' ');
const put = (...ids: string[]): void => ids.forEach(id => void upsert('crew', { id, name: id }));
/**
 * The store queues its write as a microtask during the change, so that write runs before code that
 * awaits this promise continues.
 */
const endOfTask = (): Promise<void> => Promise.resolve();
/**
 * The spy sits on the prototype, where `setItem` is defined. Without a mock implementation it
 * counts calls and still writes.
 */
const writes = () => vi.spyOn(Storage.prototype, 'setItem');

// The store is module state that outlives each test. Unsealing comes first, because a sealed store
// would not write. `flush` then cancels a queued write and settles an earlier refusal, and storage
// is cleared after it, since it has just written the blank database. The last call resets the flag
// that reading it clears.
beforeEach(async () => {
  setSealed(false);
  replace(blank());
  flush();
  localStorage.clear();
  wasUnreadable();
});
// Toasts stay in the document, so leftovers would upset the counts of later tests.
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
  document.querySelectorAll('.toast').forEach(toast => toast.remove());
});

test('changes in one task each notify, and are written once', async () => {
  const write = writes();
  const told: string[] = [];
  const stop = subscribe(reason => told.push(`${reason} ${crew(db)}`));
  const before = revision();
  put('a', 'b');
  expect(write).not.toHaveBeenCalled();
  await endOfTask();
  stop();
  expect(write).toHaveBeenCalledOnce();
  expect(lsGet(DATABASE)).toBe(serialize());
  // Listeners run inside each `upsert`, so the first sees only "a". The write adds no "status"
  // entry, because it succeeded like the one before.
  expect(told).toEqual(['data a', 'data a b']);
  expect(revision()).toBe(before + 2);
});

test('touch, redraw and reload write nothing', async () => {
  put('a');
  await endOfTask();
  const write = writes();
  const told: string[] = [];
  const stop = subscribe(reason => told.push(reason));
  const before = revision();
  touch();
  redraw();
  reload();
  await endOfTask();
  stop();
  expect(told).toEqual(['data', 'stored', 'data']);
  // `touch` and `reload` each add one. `redraw` notifies without raising the counter.
  expect(revision()).toBe(before + 2);
  expect(write).not.toHaveBeenCalled();
});

test('a subscriber that throws stops neither the others nor the write', async () => {
  // The mock records the deliberate error and keeps it from surfacing as an uncaught error of the
  // page.
  const report = vi.spyOn(window, 'reportError').mockReturnValue();
  const heard = vi.fn();
  const stops = [
    subscribe(() => {
      throw new Error('A page failed');
    }),
    subscribe(heard),
  ];
  put('a');
  await endOfTask();
  stops.forEach(stop => stop());
  expect(report).toHaveBeenCalledOnce();
  expect(heard).toHaveBeenCalledOnce();
  expect(crew(stored())).toBe('a');
});

test('editing a deleted record returns false and tells the user', () => {
  const change = vi.fn();
  expect(changeRecord('crew', 'gone', change)).toBe(false);
  expect(change).not.toHaveBeenCalled();
  put('a');
  // Here the record exists, but a callback that returns false leads to the same message as a
  // missing record.
  expect(changeRecord('crew', 'a', () => false)).toBe(false);
  expect([...document.querySelectorAll('.toast')].map(toast => toast.textContent)).toEqual([
    RECORD_GONE,
    RECORD_GONE,
  ]);
});

describe('sealed', () => {
  test('unsealing keeps the changes of this window and of another, in memory and on disk', async () => {
    put('a');
    setSealed(true); // writes what was queued
    expect(crew(stored())).toBe('a');
    put('b');
    await endOfTask();
    expect(crew(stored())).toBe('a');
    // This stands for another window's save. The disk now holds a and c while memory holds a and
    // b, so neither side alone has all three.
    const theirs = stored();
    theirs.crew.push({ id: 'c', updatedAt: Date.now() });
    localStorage.setItem(DATABASE, JSON.stringify(theirs));

    setSealed(false);
    // There is no await, because unsealing must write synchronously.
    expect(crew(stored())).toBe('a b c');
    reload();
    expect(crew(db)).toBe('a b c');
  });

  test('unsealing without pending changes writes nothing', () => {
    put('a');
    setSealed(true);
    const write = writes();
    // The stored copy is merged here too, but memory holds nothing that it lacks, so the store is
    // not marked as unwritten.
    setSealed(false);
    expect(write).not.toHaveBeenCalled();
  });

  test('the unseal at start-up doesn’t overwrite the disk with blank memory', async () => {
    put('a');
    setSealed(true);
    replace(blank());
    put('made before the start');
    // The second argument drops the pending change and skips the merge with the disk, so the
    // record made too early is discarded.
    setSealed(false, true);
    await endOfTask();
    expect(crew(stored())).toBe('a');
    reload();
    expect(crew(db)).toBe('a');
  });

  test('requested syncs run once, after unsealing', () => {
    const engine = { schedulePush: vi.fn(), sync: vi.fn(), forget: vi.fn(), unlink: vi.fn() };
    plugSync(engine);
    setSealed(true);
    put('a', 'b');
    // The two changes and this request set one flag. The first unsealing turns it into a single
    // `sync` and clears it, so the second runs none. Only "c", made while unsealed, reaches
    // `schedulePush`.
    deferSync();
    expect([engine.schedulePush, engine.sync].map(fn => fn.mock.calls.length)).toEqual([0, 0]);
    setSealed(false);
    setSealed(false);
    put('c');
    expect([engine.schedulePush, engine.sync].map(fn => fn.mock.calls.length)).toEqual([1, 1]);
  });
});

describe('a refused write', () => {
  const refuse = (name: string) =>
    writes().mockImplementation(() => {
      throw new DOMException('No', name);
    });
  const toasts = (): string[] => [...document.querySelectorAll('.toast')].map(toast => toast.textContent);
  // Each test starts an hour after the previous one, so the limit of one warning a minute, which
  // carries over between tests, can't suppress its first toast.
  let now = Date.parse('2100-01-01');

  beforeEach(() => {
    now += 3_600_000;
    // Only the date is faked. Microtasks stay real, so `endOfTask` still works.
    vi.useFakeTimers({ toFake: ['Date'], now });
    vi.spyOn(console, 'warn').mockReturnValue();
  });

  test('is reported at most once a minute, and retried by the next change', async () => {
    const refused = refuse('QuotaExceededError');
    // Each pair is the seconds since the start and the total of toasts by then: the refusal at 59
    // adds none, the one at 60 does.
    for (const [seconds, told] of [
      [0, 1],
      [59, 1],
      [60, 2],
    ] as const) {
      vi.setSystemTime(now + seconds * 1000);
      put(`at ${seconds}`);
      await endOfTask();
      expect(toasts()).toHaveLength(told);
      expect(unsavedReason()).toBe(toasts()[0]);
    }
    expect(toasts()[0]).toMatch(/^Not enough storage to save your last change/);
    // The console gets every refusal, including the one that showed no toast.
    expect(console.warn).toHaveBeenCalledTimes(3);
    refused.mockRestore();
    put('b');
    await endOfTask();
    expect(crew(stored())).toBe('at 0 at 59 at 60 b');
    expect(unsavedReason()).toBe('');
  });

  test('is repeated with wide characters escaped, which WebKit stores in half the space', async () => {
    // Only the first attempt fails. The repeat reaches the real `setItem`.
    writes().mockImplementationOnce(() => {
      throw new DOMException('No', 'QuotaExceededError');
    });
    // The ë is below U+0100 and may stay as it is, while ’ and the emoji must be escaped. The
    // backslash before ’ checks that an escape directly after an escaped backslash still parses
    // back to the same name.
    const name = 'Zoë’s \\’ 💍';
    upsert('crew', { id: 'a', name });
    await endOfTask();
    expect(lsGet(DATABASE)).not.toMatch(/[\u0100-\uffff]/);
    expect(stored().crew[0]?.name).toBe(name);
    expect(toasts()).toEqual([]);
  });

  test('has a different message if storage is blocked rather than full', async () => {
    refuse('SecurityError');
    put('a');
    await endOfTask();
    expect(toasts()).toEqual([expect.stringMatching(/^This browser is not letting Zarn store anything/)]);
  });

  test('is not lost when the disk is read again', async () => {
    put('a');
    await endOfTask();
    const refused = refuse('QuotaExceededError');
    put('b');
    await endOfTask();
    reload();
    expect(crew(db)).toBe('a b');
    refused.mockRestore();
    // The store isn't sealed, so this merges nothing and just writes the changes still waiting in
    // memory.
    setSealed(false);
    expect(crew(stored())).toBe('a b');
  });
});

describe('a stored database that can’t be read', () => {
  // The first text is cut off. The other two are valid JSON but not an object, and count as
  // unreadable too.
  test.each(['{"crew":[{"id":"a"', '[]', '"text"'])('%s is put aside, and reported once', async text => {
    localStorage.setItem(DATABASE, text);
    reload();
    expect(db).toEqual(blank());
    expect([wasUnreadable(), wasUnreadable()]).toEqual([true, false]);
    put('b');
    await endOfTask();
    expect(lsGet(DAMAGED_DATABASE)).toBe(text);
    expect(crew(stored())).toBe('b');
    reload();
    expect(wasUnreadable()).toBe(false);
  });

  test('is moved where there is no room for two, and is deleted for new work only once it was saved as a file', async () => {
    // Browsers commonly allow about five million characters, so one such text fits but two don't.
    const text = 'x'.repeat(3_000_000);
    localStorage.setItem(DATABASE, text);
    reload();
    expect(wasUnreadable()).toBe(true);
    // Comparing to a boolean keeps a failure from printing millions of characters.
    expect(lsGet(DAMAGED_DATABASE) === text).toBe(true);
    expect(lsGet(DATABASE)).toBeNull();

    upsert('crew', { id: 'a', notes: 'y'.repeat(3_000_000) });
    await endOfTask();
    expect(lsGet(DAMAGED_DATABASE) === text).toBe(true);
    expect(unsavedReason()).toMatch(/^Not enough storage/);

    // This only sets a mark, as the text was moved successfully. The text goes when the repeated
    // write needs its space.
    markDamagedSaved();
    retryUnsaved();
    await endOfTask();
    expect(crew(stored())).toBe('a');
    expect(lsGet(DAMAGED_DATABASE)).toBeNull();
  });

  test('is not overwritten where it can’t even be moved', async () => {
    localStorage.setItem(DATABASE, '{"crew"');
    // Bound before the spy is installed. Calling `localStorage.setItem` inside the mock would call
    // the mock again.
    const setItem = localStorage.setItem.bind(localStorage);
    writes().mockImplementation((key, value) => {
      if (key === DAMAGED_DATABASE) throw new DOMException('No', 'QuotaExceededError');
      setItem(key, value);
    });
    reload();
    put('a');
    await endOfTask();
    expect([lsGet(DATABASE), damagedCopy()]).toEqual(['{"crew"', '{"crew"']);
    // The text never left the database's key, so this deletes it there at once and lets the next
    // write through.
    markDamagedSaved();
    flush();
    expect(crew(stored())).toBe('a');
  });

  test('is kept once however often it is read, beside an earlier one', () => {
    for (const text of ['{"first"', '{"first"', '{"second"']) {
      localStorage.setItem(DATABASE, text);
      reload();
    }
    expect(damagedCopy()).toBe('{"first"\n\n{"second"');
  });

  test('a missing one is not reported as damaged', () => {
    reload();
    expect(wasUnreadable()).toBe(false);
  });
});

test('a reload keeps memory when another window has sealed the plain copy away', async () => {
  put('a');
  await endOfTask();
  localStorage.removeItem(DATABASE);
  // With no stored copy, `reload` returns before it replaces memory.
  reload();
  expect(crew(db)).toBe('a');
});

test('kv stores non-string values, and rejects on failure', async () => {
  // The key is not extractable, so it can't be turned into text and has to be stored as an object.
  const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt']);
  await kv('readwrite', store => store.put(key, 'key'));
  expect(await kv('readonly', store => store.get('key'))).toBeInstanceOf(CryptoKey);
  expect(await kv('readonly', store => store.get('none'))).toBeUndefined();
  // This `put` throws at once inside the callback, whereas the `add` below fails later, as a
  // request, because the key exists. Both must end as a rejection.
  await expect(kv('readonly', store => store.put(1, 'key'))).rejects.toThrow(/read-only/);
  await expect(kv('readwrite', store => store.add(1, 'key'))).rejects.toThrow();
});
