import fc from 'fast-check';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { until } from '../../test/dom';
import '../../test/seed';
import { BROKEN_VAULT, DAMAGED_DATABASE, DATABASE, LOCK, VAULT } from '../core/keys';
import { deleteObjects, kv } from '../core/store/device';
import {
  crewOf,
  leaveFree,
  newDevice,
  openUnlocked,
  openWindow,
  plainCopy,
  readVault,
  stopClock,
  storeLock,
  toastsOf,
  type AppWindow,
} from './fixtures/windows';
import { FULL } from './vault';

const TOKEN = 'huvo-dbx-token';
const MINUTE = 60_000;

const everythingStored = (): string => JSON.stringify(Object.entries(localStorage));

async function saved(app: AppWindow, id: string): Promise<void> {
  app.edit(id);
  await until(app.vaultIsCurrent);
}

beforeEach(() => storeLock());
afterEach(newDevice);

describe('one window', () => {
  test('hiding removes the data and every secret within the event, and showing brings them back', async () => {
    localStorage.setItem('msal.account', 'old-library-token');
    const app = await openUnlocked();
    app.device.lsSet(TOKEN, 'refresh-token');
    await saved(app, 'private-name');
    const onUnsealed = vi.fn(() => localStorage.getItem(TOKEN));
    app.unsealed.on(onUnsealed);

    app.setHidden(true);
    expect(everythingStored()).not.toMatch(/private-name|refresh-token|old-library-token/);
    expect(app.device.lsGet(TOKEN)).toBe('refresh-token');

    app.setHidden(false);
    await app.settled();
    expect(app.find('.lock')).toBeNull();
    expect(crewOf(plainCopy())).toEqual(['private-name']);
    expect(localStorage.getItem('msal.account')).toBe('old-library-token');
    expect(onUnsealed.mock.results.map(({ value }) => value as string)).toEqual(['refresh-token']);
  });

  test('a change just before hiding reaches the vault before the plain copy goes', async () => {
    const app = await openUnlocked();
    app.edit('late');
    app.setHidden(true);
    await app.settled();
    expect([plainCopy(), (await readVault()).crew]).toEqual([null, ['late']]);
  });

  test('changes and secrets written while sealed go into the vault only', async () => {
    const app = await openUnlocked();
    app.device.lsSet('huvo-webdav', 'signed-out-later');
    await saved(app, 'a');
    app.lockNow();
    app.edit('while-sealed');
    app.device.lsSet('huvo-loc', 'secret-place');
    app.device.lsSet('huvo-webdav', null);
    await app.settled();
    await app.close();
    expect(everythingStored()).not.toMatch(/while-sealed|secret-place|signed-out-later/);
    expect(await readVault()).toEqual({
      crew: ['a', 'while-sealed'],
      extras: { 'huvo-loc': 'secret-place' },
    });
  });

  test.each<[string, (app: AppWindow) => void]>([
    ['before the rewrite', app => app.edit('last')],
    ['while sealed', app => (app.lockNow(), app.edit('last'))],
    ['by a later pagehide listener', app => app.win.addEventListener('pagehide', () => app.edit('last'))],
  ])('a page closed with a change made %s loses nothing', async (_, change) => {
    const app = await openUnlocked();
    await saved(app, 'first');
    change(app);
    await app.close();
    const next = await openUnlocked();
    expect(crewOf(next.db)).toEqual(['first', 'last']);
    await until(next.vaultIsCurrent);
    await next.close();
    expect([plainCopy(), (await readVault()).crew]).toEqual([null, ['first', 'last']]);
  });

  test.each([
    [0, 0, true],
    [1, 0.9, false],
    [undefined, 1, true],
    [5, 4, false],
    [5, 6, true],
    [15, -60, true],
    [-1, 6000, false],
  ])('with auto-lock %s, a return after %s minutes asks for the PIN: %s', async (autoLock, minutes, asks) => {
    stopClock();
    await storeLock({ autoLock });
    const app = await openUnlocked();
    app.setHidden(true);
    app.skip(minutes * MINUTE);
    app.setHidden(false);
    await app.settled();
    expect([!!app.find('.lock'), app.isSealed()]).toEqual([asks, asks]);
  });

  test('a PIN accepted just as the page is hidden leaves it sealed and locked', async () => {
    await storeLock({ autoLock: 0 });
    const app = await openUnlocked();
    await saved(app, 'a');
    app.lockNow();
    app.type('2468');
    app.setHidden(true);
    await until(() => !app.find('.lock'));
    await app.settled();
    await until(() => plainCopy() === null);
    app.setHidden(false);
    expect(app.find('.lock')).not.toBeNull();
  });

  test('a page back from the back-forward cache is locked, and keeps its data', async () => {
    const app = await openUnlocked();
    await saved(app, 'a');
    app.win.dispatchEvent(new PageTransitionEvent('pagehide', { persisted: true }));
    expect(plainCopy()).toBeNull();
    app.win.dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true }));
    expect(app.find('.lock')).not.toBeNull();
    await app.unlock();
    expect(crewOf(plainCopy())).toEqual(['a']);
  });

  test('a plain secret wins over the one in the vault', async () => {
    const app = await openUnlocked();
    app.device.lsSet(TOKEN, 'old');
    await saved(app, 'a');
    await app.close();
    localStorage.setItem(TOKEN, 'new');
    const next = await openUnlocked();
    await until(next.vaultIsCurrent);
    expect((await readVault()).extras).toEqual({ [TOKEN]: 'new' });
  });
});

describe('damage', () => {
  test.each([
    ['{"crew":[{"id":"plain"}]}', ['plain'], /starting from the last plain copy/],
    [null, [], /there is no plain copy on this device/],
  ])('an altered vault is set aside (plain copy: %s)', async (plain, crew, sentence) => {
    const app = await openUnlocked();
    await saved(app, 'a');
    await app.close();
    const altered = localStorage.getItem(VAULT)!.replace(/"ct":"..../, '"ct":"AAAA');
    localStorage.setItem(VAULT, altered);
    await deleteObjects();
    if (plain) localStorage.setItem(DATABASE, plain);

    const next = await openUnlocked();
    expect(localStorage.getItem(BROKEN_VAULT)).toBe(altered);
    expect((await readVault()).crew).toEqual(crew);
    expect(next.lossWarning()).toMatch(sentence);
  });

  test('a damaged plain copy is not called an empty start when the vault has the data', async () => {
    const app = await openUnlocked();
    await saved(app, 'a');
    await app.close();
    localStorage.setItem(DATABASE, '{"crew":[{"id":"a"');
    const next = await openUnlocked();
    expect([crewOf(plainCopy()), next.wasUnreadable()]).toEqual([['a'], false]);
    expect(next.device.lsGet(DAMAGED_DATABASE)).toBe('{"crew":[{"id":"a"');
  });
});

/** Undoes writes to localStorage, as a crash does. */
function snapshot(): () => void {
  const entries = Object.entries<string>(localStorage);
  return () => {
    localStorage.clear();
    for (const [key, value] of entries) localStorage.setItem(key, value);
  };
}

const stored = (key: string): Promise<unknown> => kv('readonly', store => store.get(key));

describe('after a crash', () => {
  test('the work and the secrets that localStorage lost are back, and nothing waits in plain for the PIN', async () => {
    const app = await openUnlocked();
    app.device.lsSet(TOKEN, 'old');
    await saved(app, 'a');
    const crash = snapshot();
    app.device.lsSet(TOKEN, 'new');
    await saved(app, 'b');
    await app.savedCopyWritten();
    await app.close();
    crash();
    expect(crewOf(plainCopy())).toEqual(['a']);

    const next = await openWindow();
    await until(() => plainCopy() === null);
    expect(localStorage.getItem(TOKEN)).toBeNull();
    await next.unlock();
    expect([crewOf(next.db), next.device.lsGet(TOKEN), next.lossWarning()]).toEqual([['a', 'b'], 'new', '']);
    await until(next.vaultIsCurrent);
    expect(await readVault()).toEqual({ crew: ['a', 'b'], extras: { [TOKEN]: 'new' } });
  });

  test.each([
    ['an older copy', false],
    ['no copy', true],
  ])('work saved just before a reload, which left %s in IndexedDB, survives a crash', async (_, none) => {
    const app = await openUnlocked();
    await saved(app, 'a');
    await app.savedCopyWritten();
    const crash = snapshot();
    const [vault, mark] = [await stored('vault'), await stored('vaultMark')];
    await saved(app, 'b');
    await app.savedCopyWritten();
    await app.close();
    await kv('readwrite', store => {
      store.put(none ? undefined : vault, 'vault');
      store.put(none ? undefined : mark, 'vaultMark');
    });

    const reloaded = await openUnlocked();
    expect(crewOf(reloaded.db)).toEqual(['a', 'b']);
    await reloaded.savedCopyWritten();
    await reloaded.close();
    crash();
    expect(crewOf((await openUnlocked()).db)).toEqual(['a', 'b']);
  });

  test('sealed data that came back is removed before the PIN, and unsaved work stays', async () => {
    const app = await openUnlocked();
    await saved(app, 'a');
    await app.savedCopyWritten();
    const crash = snapshot();
    await app.close();
    crash();
    const locked = await openWindow();
    await until(() => plainCopy() === null);
    await locked.unlock();
    locked.edit('unsaved');
    await Promise.resolve();
    const closedEarly = snapshot();
    await locked.close();
    closedEarly();
    const next = await openWindow();
    await next.savedCopyWritten();
    expect(crewOf(plainCopy())).toEqual(['a', 'unsaved']);
    await next.unlock();
    expect(crewOf(next.db)).toEqual(['a', 'unsaved']);
  });

  test('erased data stays erased, and what was entered since then is kept', async () => {
    const app = await openUnlocked();
    await saved(app, 'erased');
    await app.savedCopyWritten();
    const crash = snapshot();
    await app.eraseAll();
    await app.close();
    crash();
    const first = await openWindow();
    await until(() => first.reload.mock.calls.length);
    await first.close();
    expect(Object.keys(localStorage)).toEqual([]);

    const next = await openWindow();
    await next.setPin('135790');
    await saved(next, 'new');
    await next.savedCopyWritten();
    await next.close();
    crash();
    const returned = await openWindow();
    await until(() => returned.reload.mock.calls.length);
    await returned.close();
    const last = await openWindow();
    await last.unlock('135790');
    expect(crewOf(last.db)).toEqual(['new']);
  });

  test.each([
    ['missing', null],
    ['damaged', '{"v":1,"salt":"AAAA","iter":1,"pin":{"iv":"A'],
  ])('the PIN still opens the data if the lock settings are %s', async (_, settings) => {
    const app = await openUnlocked();
    await saved(app, 'a');
    await app.savedCopyWritten();
    await app.close();
    if (settings) localStorage.setItem(LOCK, settings);
    else localStorage.clear();
    expect(crewOf((await openUnlocked()).db)).toEqual(['a']);
  });

  test('lock settings that IndexedDB returns only during the PIN set-up still open the data', async () => {
    const app = await openUnlocked();
    await saved(app, 'a');
    await app.savedCopyWritten();
    await app.close();
    localStorage.clear();
    // A transaction holds up all later ones for as long as it has requests.
    let busy = true;
    const holdUp = (store: IDBObjectStore): void => {
      store.get('').onsuccess = () => {
        if (busy) holdUp(store);
      };
    };
    const released = kv('readwrite', holdUp);
    const late = await openWindow();
    busy = false;
    await released;
    await until(() => late.reload.mock.calls.length);
    await late.close();
    expect(crewOf((await openUnlocked()).db)).toEqual(['a']);
  });

  test('a device whose IndexedDB never answers starts and saves all the same', async () => {
    const app = await openUnlocked();
    await saved(app, 'a');
    await app.close();
    const next = await openWindow();
    next.win.indexedDB.open = () => ({}) as IDBOpenDBRequest;
    await next.unlock();
    await saved(next, 'b');
    expect([crewOf(plainCopy()), (await readVault()).crew]).toEqual([
      ['a', 'b'],
      ['a', 'b'],
    ]);
  });
});

describe('full storage', () => {
  const addLongNote = (app: AppWindow): void =>
    void app.upsert('crew', { id: 'long', notes: 'n'.repeat(9000) });

  test('the data stays plain and the user is told once, until a vault fits again', async () => {
    stopClock();
    const app = await openUnlocked();
    await saved(app, 'a');
    leaveFree(12_000);
    addLongNote(app);
    app.setHidden(true);
    await app.settled();
    app.edit('b');
    app.setHidden(true);
    await app.settled();
    expect([crewOf(plainCopy()), app.vaultHasNoRoom(), toastsOf(app)]).toEqual([
      ['a', 'b', 'long'],
      true,
      [FULL],
    ]);

    leaveFree(Infinity);
    app.edit('c');
    await until(() => plainCopy() === null);
    expect([app.vaultHasNoRoom(), (await readVault()).crew]).toEqual([false, ['a', 'b', 'c', 'long']]);
  });

  test('a change made while sealed is kept in plain if the vault has no room for it', async () => {
    const app = await openUnlocked();
    await saved(app, 'a');
    const size = plainCopy()!.length;
    app.lockNow();
    leaveFree(size + 9500);
    addLongNote(app);
    await app.settled();
    expect(crewOf(plainCopy())).toEqual(['a', 'long']);
  });

  test('an outdated vault gives way to the database, with one message', async () => {
    const app = await openUnlocked();
    addLongNote(app);
    await until(app.vaultIsCurrent);
    leaveFree(100);
    app.upsert('crew', { id: 'more', notes: 'n'.repeat(5000) });
    await until(app.vaultHasNoRoom);
    expect([crewOf(plainCopy()), localStorage.getItem(VAULT), toastsOf(app)]).toEqual([
      ['long', 'more'],
      null,
      [FULL],
    ]);
    await app.setPin('975310');
    await app.close();
    const next = await openWindow();
    await next.unlock('975310');
    expect(crewOf(next.db)).toEqual(['long', 'more']);
  });

  test('a vault that was set aside gives way to a new one', async () => {
    const app = await openUnlocked();
    await saved(app, 'a');
    localStorage.setItem(BROKEN_VAULT, 'x'.repeat(20_000));
    leaveFree(12_000);
    addLongNote(app);
    await until(app.vaultIsCurrent);
    expect([localStorage.getItem(BROKEN_VAULT), toastsOf(app)]).toEqual([null, []]);
  });

  test('where wide characters count double, the plain copy is escaped to make room', async () => {
    const app = await openUnlocked();
    await saved(app, 'a');
    leaveFree(25_000);
    app.upsert('crew', { id: 'Jo’s', notes: 'n'.repeat(9000) });
    await until(app.vaultIsCurrent);
    expect([crewOf(plainCopy()), app.vaultHasNoRoom()]).toEqual([['Jo’s', 'a'], false]);
    app.setHidden(true);
    expect(plainCopy()).toBeNull();
  });
});

describe('two windows', () => {
  test('locking one locks the other, which doesn’t put the plain copies back', async () => {
    const [here, there] = [await openUnlocked(), await openUnlocked()];
    await saved(here, 'a');
    await until(there.vaultIsCurrent);
    here.lockNow();
    await until(() => there.find('.lock'));
    await there.caughtUp();
    await there.settled();
    expect([plainCopy(), there.isSealed()]).toEqual([null, true]);
    await there.unlock();
    expect(here.isLocked()).toBe(true);
  });

  test('the window in use puts back what the other one sealed, and never loses a secret meanwhile', async () => {
    const [used, other] = [await openUnlocked(), await openUnlocked()];
    other.device.lsSet(TOKEN, 'token');
    other.edit('a');
    await until(() => used.vaultIsCurrent() && other.vaultIsCurrent());
    other.setHidden(true);
    expect([plainCopy(), localStorage.getItem(TOKEN)]).toEqual([null, null]);
    expect(used.device.lsGet(TOKEN)).toBe('token');
    used.edit('b');
    await until(() => localStorage.getItem(TOKEN) && used.vaultIsCurrent());
    expect(await readVault()).toEqual({ crew: ['a', 'b'], extras: { [TOKEN]: 'token' } });
  });

  test('a hidden window that writes the vault keeps the work and the sign-out of a closed one', async () => {
    const hidden = await openUnlocked();
    hidden.device.lsSet(TOKEN, 'token');
    hidden.setHidden(true);
    await hidden.settled();
    const closed = await openUnlocked();
    closed.device.lsSet(TOKEN, null);
    await saved(closed, 'theirs');
    await closed.close();
    hidden.edit('ours');
    await hidden.settled();
    expect([plainCopy(), await readVault()]).toEqual([null, { crew: ['ours', 'theirs'], extras: {} }]);
  });

  const STEPS = ['edit', 'edit', 'edit', 'hide', 'show', 'lock', 'unlock', 'reload', 'close'] as const;
  const history = fc.array(
    fc.record({
      side: fc.nat(1),
      step: fc.constantFrom(...STEPS),
      pause: fc.constantFrom(0, 0, 0, 1, 5, 260),
    }),
    { minLength: 12, maxLength: 24 },
  );

  // Each history opens several windows, which takes minutes on a busy machine.
  test('random histories lose no edit', { timeout: 600_000 }, async () => {
    await fc.assert(
      fc.asyncProperty(history, async steps => {
        await newDevice();
        await storeLock({ autoLock: 5 });
        const windows: (AppWindow | null)[] = [null, null];
        const edits: string[] = [];
        for (const { side, step, pause } of steps) {
          const app = (windows[side] ??= await openUnlocked());
          // Storage events arrive before a user could have switched to another window.
          if (step === 'edit') await app.caughtUp();
          // Before the first unlock there is no page to edit on.
          if (step === 'edit' && app.hasStarted()) app.edit((edits[edits.length] = `edit-${edits.length}`));
          else if (step === 'hide' || step === 'show') app.setHidden(step === 'hide');
          else if (step === 'lock') app.lockNow();
          else if (step === 'unlock') app.type('2468');
          else if (step === 'reload' || step === 'close') {
            await app.close();
            windows[side] = step === 'reload' ? await openWindow() : null;
          }
          if (pause) await new Promise(resolve => setTimeout(resolve, pause));
        }
        for (const app of windows) await app?.close();
        expect(crewOf((await openUnlocked()).db)).toEqual(edits.sort());
      }),
      { numRuns: 10, endOnFailure: true },
    );
  });
});
