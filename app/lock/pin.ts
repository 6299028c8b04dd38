/** The PIN never encrypts the data itself. It wraps a random data key, so changing it leaves the vault valid. */
import { fromB64, toB64 } from '../core/base/base64';
import { bytes, decrypt, encrypt, PBKDF2_ITERATIONS, pbkdf2Key } from '../core/base/crypto';
import { PIN_MAX } from '../core/ui/pin';
import { DATABASE, LOCK, VAULT } from '../core/keys';
import { isSealed } from '../core/store/database';
import { lsGet, lsSet } from '../core/store/device';
import { config, holdCfg, pastSaltsWith, PIN_REMOVED, readCfg, saveCfg, type LockConfig } from './config';
import { adopt, dropDataKey, rawDataKey } from './data-key';
import { forgetDeviceKey } from './device-key';
import { letGo } from './erase';
import { deleteSavedCopy } from './saved-copy';
import { chain, unseal } from './sealing';
import { vaultHasNoRoom, writeVault } from './vault';

const ELSEWHERE = 'A PIN was just set in another tab: restart Zarn and enter it.';

export class PinError extends Error {
  readonly code: 'elsewhere' | 'full';

  constructor(code: PinError['code']) {
    super(code === 'elsewhere' ? ELSEWHERE : 'the browser storage is full');
    this.code = code;
  }
}

const FIRST_SETTINGS = { v: 1, autoLock: 1, wipe: false, bio: null };

/** Sets the first PIN or changes it. The caller has validated it with `pinProblem`. */
export async function setPin(pin: string): Promise<void> {
  const hadNoRoom = vaultHasNoRoom();
  const held = rawDataKey();
  const minting = !held;
  // A second data key would make the first window's vault unreadable.
  const refuseSecondKey = (): void => {
    if (minting && readCfg()) throw new PinError('elsewhere');
  };
  refuseSecondKey();
  const raw = held ?? bytes(32);
  const salt = bytes(16);
  const wrapped = await encrypt(await pbkdf2Key(pin, salt), raw);
  refuseSecondKey();
  if (minting) await adopt(raw);
  else if (!config()) throw new Error('this device has just been erased');

  const before = config();
  const cfg: LockConfig = {
    ...(before ? { ...before, past: pastSaltsWith(before, before.salt) } : FIRST_SETTINGS),
    salt: toB64(salt),
    iter: PBKDF2_ITERATIONS,
    pin: wrapped,
    len: pin.length,
    max: PIN_MAX,
    attempts: 0,
    until: 0,
  };
  const lostRace = minting && readCfg() !== null;
  if (lostRace || !saveCfg(cfg)) {
    if (minting) dropDataKey();
    holdCfg(before);
    throw new PinError(lostRace ? 'elsewhere' : 'full');
  }
  // A saved copy from an earlier data key would keep the new one from being saved.
  if (minting) void deleteSavedCopy();

  try {
    await writeVault(true);
  } catch (failure) {
    // The new PIN locks the screen, and the user has been told before that the data stays plain.
    if (!before || hadNoRoom) return;
    // Listing the abandoned salt makes windows that already took the new PIN go back to the old one.
    saveCfg({ ...before, past: pastSaltsWith(before, cfg.salt) });
    throw failure;
  }
}

/** Returns whether the PIN is right, and then holds the data key. Wrong tries are counted by the caller. */
export async function checkPin(pin: string): Promise<boolean> {
  const cfg = config();
  if (!cfg) return false;
  try {
    const raw = await decrypt(await pbkdf2Key(pin, fromB64(cfg.salt), cfg.iter), cfg.pin);
    // The device may have been erased during the key derivation.
    if (!config()) return false;
    await adopt(raw);
    return true;
  } catch {
    // A wrong PIN and damaged settings both fail to decrypt.
    return false;
  }
}

/** For a caller that has just checked the PIN. No screen offers this: every device keeps a PIN. */
export const removePin = (): Promise<void> =>
  chain(async () => {
    await unseal();
    // If the data couldn't be put back in plain, the vault is its only copy.
    if (isSealed() || lsGet(DATABASE) === null) return;
    letGo();
    lsSet(VAULT, null);
    lsSet(LOCK, PIN_REMOVED);
    saveCfg(null);
    await deleteSavedCopy();
    await forgetDeviceKey();
  });
