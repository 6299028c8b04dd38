/** Decides when to seal, lock and unseal: as the page is hidden, shown or closed, and as other windows act. */
import { DATABASE, VAULT } from '../core/keys';
import { isSealed, subscribe } from '../core/store/database';
import { lsGet } from '../core/store/device';
import { autoLockChoice, enabled, keyStillValid, readCfg, takeConfig } from './config';
import { abandonKey } from './erase';
import { hideLock, showLock } from './lock-screen';
import { chain, hiddenNow, keepUnsavedInPlain, scheduleVault, sealSoon, unseal } from './sealing';
import { letGo, state } from './state';

/** An erase also starts by removing the plain copy. This is long enough for the rest of it to arrive. */
const ERASE_GRACE = 250;

const inUse = (): boolean => !!state.key && !state.locked && !document.hidden;

/** Adds the listeners that last for the life of the page. Call once, after `gate`. */
export function init(): void {
  subscribe(scheduleVault);
  addEventListener('zarn-secrets', scheduleVault);
  addEventListener('zarn-erased', letGo);
  document.addEventListener('visibilitychange', onVisibilityChange);
  addEventListener('pagehide', onPageHide);
  addEventListener('pageshow', onPageShow);
  addEventListener('storage', onStorage);
  // The page may have been hidden or shown while the vault was being opened.
  if (document.hidden || state.locked || isSealed()) onVisibilityChange();
}

export function lockNow(): void {
  if (!enabled() || state.screen) return;
  showLock();
  sealSoon();
}

/** Catches up with the stored settings after another window changed or removed them. */
export function followConfig(): void {
  const was = state.cfg;
  if (!was) return;
  if (!keyStillValid()) return void abandonKey();
  takeConfig();

  const { cfg, screen, checking } = state;
  if (!cfg || !screen || checking) return;
  if (!was.bio !== !cfg.bio) {
    hideLock();
    showLock();
  } else if (was.attempts !== cfg.attempts || was.until !== cfg.until || was.wipe !== cfg.wipe)
    state.retell?.();
}

function onVisibilityChange(): void {
  if (!enabled() || state.unloading) return;
  if (document.hidden) return hiddenNow();
  clearTimeout(state.timer);
  // Timers don't run while a phone sleeps, so the time away is measured again.
  if (awayTooLong()) state.locked = true;
  state.hiddenAt = 0;
  if (state.locked) showLock();
  else void chain(() => unseal());
  // A suspended page may have missed storage events, and must not accept a PIN that was replaced meanwhile.
  followConfig();
}

function awayTooLong(): boolean {
  const [minutes] = autoLockChoice();
  if (minutes <= 0 || !state.hiddenAt) return false;
  const away = Date.now() - state.hiddenAt;
  // A negative time means that the clock was set back, so the real time away is unknown.
  return away < 0 || away >= minutes * 60_000;
}

function onPageHide(): void {
  state.unloading = true;
  sealSoon();
  keepUnsavedInPlain();
}

function onPageShow({ persisted }: PageTransitionEvent): void {
  state.unloading = false;
  if (!persisted || !enabled()) return;
  clearTimeout(state.timer);
  lockNow();
  // A page in the back-forward cache receives no storage events.
  followConfig();
}

function onStorage({ key, newValue }: StorageEvent): void {
  if (!inUse()) return;
  // Merging another window's vault now lets this one seal synchronously later.
  if (key === VAULT && newValue !== null) scheduleVault();
  // Another window sealed, which removes the plain copies for every window.
  if (key === DATABASE && newValue === null)
    setTimeout(() => {
      if (inUse() && lsGet(VAULT) !== null && readCfg()) void chain(() => unseal());
    }, ERASE_GRACE);
}
