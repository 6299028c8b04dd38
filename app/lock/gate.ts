/** The lock's two steps in the start-up: `gate` before anything else, and `ensurePin` after the terms. */
import { h } from '../core/base/element';
import { LOCK } from '../core/keys';
import { setSealed } from '../core/store/database';
import { plugSealedKeys } from '../core/store/device';
import { plugFreeRoom } from '../core/store/disk';
import { plugObjectErase } from '../core/store/windows';
import { button } from '../core/ui/components';
import {
  config,
  enabled,
  holdCfg,
  onChange,
  PIN_REMOVED,
  readCfg,
  saveCfg,
  haveSameKey,
  adoptSavedConfig,
} from './config';
import { coverAll, fullScreen, wordMark } from './cover-all';
import { dataKey } from './data-key';
import { dropAndRestart, eraseAgain, notice, PIN_SET_ELSEWHERE, restart } from './erase';
import { followConfig } from './lifecycle';
import { showLock } from './lock-screen';
import { isLocked, unlocking } from './locked';
import { offerLongerPin, offerUnderWay } from './offer';
import {
  deleteSavedCopy,
  eraseObjects,
  findSavedCopy,
  withinTimeLimit,
  saveSettings,
  wereErased,
} from './saved-copy';
import { clearReturnedCopies, scheduleVault, unseal } from './sealing';
import { getSecret, setSecret } from './secrets';
import { giveUpVault, putAsideVault } from './vault';

/** True if the last start ended in an erase. A saved copy is then a leftover that could not be deleted. */
let erasedBefore = false;

/** Resolves at once if no PIN is set, and otherwise when the first unlock has opened the vault. */
export async function gate(): Promise<void> {
  // Browsers hide WebCrypto on insecure origins.
  if (!crypto.subtle)
    return deadEnd(
      'Zarn can’t open at this address',
      'Zarn needs https or localhost: at a plain http address the browser does not let it encrypt your data.',
    );

  plugSealedKeys({
    get: getSecret,
    set(key, value) {
      const stored = setSecret(key, value);
      scheduleVault();
      return stored;
    },
  });
  plugFreeRoom(giveUpVault);
  plugObjectErase(eraseObjects);
  addEventListener('storage', ({ key, newValue }) => {
    if (key === LOCK && newValue === PIN_REMOVED && enabled()) return void dropAndRestart();
    // The key is null when all of localStorage was cleared.
    if (key === LOCK || key === null) followConfig();
  });

  erasedBefore = !!notice(false);
  const copy = findSavedCopy();
  holdCfg(readCfg());
  if (!enabled()) await recoverSettings(copy);
  void copy.then(followSavedCopy);
  if (!enabled()) return;
  setSealed(true);
  showLock(notice());
  await unlocking.until(() => !isLocked());
  await unseal(true);
  // The device was erased while the vault was being opened.
  if (!dataKey()) return restart();
}

/** Takes the settings from the saved copy if localStorage has lost them, or sets aside the vault that needs them. */
async function recoverSettings(copy: ReturnType<typeof findSavedCopy>): Promise<void> {
  // After an erase, delete the copy that the erase left behind.
  const saved = erasedBefore ? void deleteSavedCopy() : (await withinTimeLimit(copy))?.lock;
  // Another window may have set a PIN meanwhile.
  if (readCfg()) return holdCfg(readCfg());
  if (saved) return void saveCfg(saved);
  putAsideVault();
}

/**
 * Runs when the saved copy has been read, usually while the lock screen waits for the PIN. Restores the settings that
 * localStorage lost in a crash, and repeats an erase that a crash undid.
 */
function followSavedCopy(copy: Awaited<ReturnType<typeof findSavedCopy>>): void {
  const held = config();
  if (held && copy && wereErased(held, copy.erased)) return void eraseAgain(copy);
  // The copy was read too late for `recoverSettings`. Restart with its settings: if the user set a new PIN now, the
  // data that belongs to the old one would be deleted.
  if (copy?.lock && !readCfg() && !erasedBefore && saveCfg(copy.lock)) return void restart();
  if (held && copy?.lock)
    if (haveSameKey(copy.lock, held)) {
      adoptSavedConfig(copy.lock);
      if (copy.mark) void clearReturnedCopies(copy.mark);
    } else void deleteSavedCopy();
  onChange(() => void saveSettings());
}

/** Sets a PIN on a device without one. Never resolves while the app is locked or the offer of a longer PIN is up. */
export async function ensurePin(): Promise<void> {
  // Register this only now, so that the offer never covers the terms.
  unlocking.on(() => void offerLongerPin());
  await pinReady();
  while (isLocked() || offerUnderWay())
    await (isLocked() ? unlocking.until(() => !isLocked()) : offerUnderWay());
}

async function pinReady(): Promise<void> {
  if (enabled()) return offerLongerPin();
  // On a poor connection, a request can go unanswered for minutes.
  const tooLate = new Promise<undefined>(resolve => setTimeout(resolve, 30_000));
  const setup = await Promise.race([import('./pin-setup').catch(console.error), tooLate]);
  if (readCfg()) return restart(PIN_SET_ELSEWHERE);
  if (setup) return setup.setUpPin();
  return deadEnd(
    'Zarn could not start',
    'The PIN set-up could not be loaded. Check the connection and try again.',
    button('Try again', () => restart(), 'primary'),
  );
}

/** Explains why the app can't start. Never resolves. */
function deadEnd(title: string, text: string, action?: HTMLElement): Promise<never> {
  const screen = fullScreen(
    { 'aria-label': title },
    h(
      'div',
      { class: 'lock-card' },
      wordMark(),
      h('h1', null, title),
      h('p', { role: 'alert' }, text),
      action,
    ),
  );
  document.body.append(screen);
  coverAll(screen);
  action?.focus();
  return new Promise(() => {});
}
