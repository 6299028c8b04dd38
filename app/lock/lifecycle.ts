/** Decides when to seal, lock and unseal: as the page is hidden, shown or closed, and as other windows act. */
import { uid } from '../core/base/text';
import { DATABASE, LOCK_ALL_WINDOWS, VAULT } from '../core/keys';
import { isSealed, subscribe } from '../core/store/database';
import { lsGet, lsSet } from '../core/store/device';
import { autoLockChoice, enabled, keyStillValid, readCfg, takeConfig } from './config';
import { dataKey } from './data-key';
import { abandonKey, letGo } from './erase';
import { showLock } from './lock-screen';
import { isLocked, setLocked, unlocking } from './locked';
import { chain, isLeaving, keepUnsavedInPlain, scheduleVault, sealSoon, setLeaving, unseal } from './sealing';

/**
 * How long to wait, in ms, after another window has removed the plain copy. If it is erasing the device, the other
 * signs of that arrive within this time.
 */
const ERASE_GRACE = 250;

/** When the page was hidden, in epoch ms, or 0 while it is visible. */
let hiddenAt = 0;
let autoLock: ReturnType<typeof setTimeout> | undefined;

const inUse = (): boolean => !!dataKey() && !isLocked() && !document.hidden;

/** Adds the listeners that last for the life of the page. Call once, after `gate`. */
export function init(): void {
  unlockedSince = lsGet(LOCK_ALL_WINDOWS);
  subscribe(scheduleVault);
  unlocking.on(onUnlock);
  addEventListener('zarn-secrets', scheduleVault);
  addEventListener('zarn-erased', letGo);
  document.addEventListener('visibilitychange', onVisibilityChange);
  addEventListener('pagehide', onPageHide);
  addEventListener('pageshow', onPageShow);
  addEventListener('storage', onStorage);
  // The page may have been hidden or shown while the vault was being opened.
  if (document.hidden || isLocked() || isSealed()) onVisibilityChange();
}

/** The value of `LOCK_ALL_WINDOWS` at this window's last unlock. */
let unlockedSince: string | null = null;

/** Locks every window of the app on this device. */
export function lockNow(): void {
  if (!enabled()) return;
  // Written before the plain copies go, or the other windows would put them back.
  lsSet(LOCK_ALL_WINDOWS, uid());
  lockWindow();
}

function lockWindow(): void {
  if (document.hidden) setLocked();
  else showLock();
  sealSoon();
}

/** Locks this window if another one was locked by the user since the last unlock here. */
function followLock(): void {
  if (enabled() && !isLocked() && lsGet(LOCK_ALL_WINDOWS) !== unlockedSince) lockWindow();
}

/** Catches up with the stored settings after another window changed or removed them. */
export function followConfig(): void {
  if (!enabled()) return;
  if (keyStillValid()) takeConfig();
  else void abandonKey();
}

function onUnlock(): void {
  unlockedSince = lsGet(LOCK_ALL_WINDOWS);
  void chain(() => unseal());
  // The user may have switched away while the PIN was being checked.
  if (document.hidden) onHidden();
}

/** Seals a page that has just been hidden, and locks it now or later, as the user chose. */
function onHidden(): void {
  const [minutes] = autoLockChoice();
  clearTimeout(autoLock);
  hiddenAt = Date.now();
  sealSoon();
  if (minutes === 0) setLocked();
  else if (minutes > 0) autoLock = setTimeout(setLocked, minutes * 60_000);
}

function onVisibilityChange(): void {
  if (!enabled() || isLeaving()) return;
  if (document.hidden) return onHidden();
  clearTimeout(autoLock);
  // Timers don't run while a phone sleeps, so the time away is measured again.
  if (awayTooLong() || lsGet(LOCK_ALL_WINDOWS) !== unlockedSince) setLocked();
  hiddenAt = 0;
  if (isLocked()) showLock();
  else void chain(() => unseal());
  // A suspended page may have missed storage events, and must not accept a PIN that was replaced meanwhile.
  followConfig();
}

function awayTooLong(): boolean {
  const [minutes] = autoLockChoice();
  if (minutes <= 0 || !hiddenAt) return false;
  const away = Date.now() - hiddenAt;
  // A negative time means that the clock was set back, so the real time away is unknown.
  return away < 0 || away >= minutes * 60_000;
}

function onPageHide(): void {
  setLeaving(true);
  sealSoon();
  keepUnsavedInPlain();
}

function onPageShow({ persisted }: PageTransitionEvent): void {
  setLeaving(false);
  if (!persisted || !enabled()) return;
  clearTimeout(autoLock);
  showLock();
  sealSoon();
  // A page in the back-forward cache receives no storage events.
  followConfig();
}

function onStorage({ key, newValue }: StorageEvent): void {
  if (key === LOCK_ALL_WINDOWS && newValue !== null) followLock();
  if (!inUse()) return;
  // Merging another window's vault now lets this one seal synchronously later.
  if (key === VAULT && newValue !== null) scheduleVault();
  // Another window sealed, which removes the plain copies for every window.
  if (key === DATABASE && newValue === null)
    setTimeout(() => {
      if (inUse() && lsGet(VAULT) !== null && readCfg()) void chain(() => unseal());
    }, ERASE_GRACE);
}
