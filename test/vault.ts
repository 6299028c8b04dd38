/** The lock's stored formats, written and read with Node's crypto. It shares no code with the app. */
import { createCipheriv, createDecipheriv, pbkdf2Sync, randomBytes } from 'node:crypto';
import type { Encrypted } from '../app/core/base/crypto';
import type { LockConfig } from '../app/lock/config';

export interface VaultContent {
  db: string;
  extras: Record<string, string>;
}

/**
 * The tag length that `createCipheriv` uses by default for GCM. `encrypt` puts the tag after the
 * ciphertext, and `decrypt` splits it off again by this length.
 */
const TAG_BYTES = 16;

function encrypt(key: Buffer, data: Buffer): Encrypted {
  const iv = randomBytes(12);
  const cipher = createCipheriv('aes-256-gcm', key, iv);
  // The order matters: the tag exists only after `final()` has run.
  const ct = Buffer.concat([cipher.update(data), cipher.final(), cipher.getAuthTag()]);
  return { iv: iv.toString('base64'), ct: ct.toString('base64') };
}

/**
 * Throws from `final()` if the key is wrong or the data was changed, so a wrong PIN gives an error
 * and not garbled bytes.
 */
function decrypt(key: Buffer, box: Encrypted): Buffer {
  const ct = Buffer.from(box.ct, 'base64');
  const decipher = createDecipheriv('aes-256-gcm', key, Buffer.from(box.iv, 'base64'));
  decipher.setAuthTag(ct.subarray(-TAG_BYTES));
  return Buffer.concat([decipher.update(ct.subarray(0, -TAG_BYTES)), decipher.final()]);
}

const pinKey = (pin: string, salt: string, iter: number): Buffer =>
  pbkdf2Sync(pin, Buffer.from(salt, 'base64'), iter, 32, 'sha256');

/**
 * Opens the lock in two steps: the PIN and salt give a key, and that key decrypts `lock.pin` to
 * the data key, which encrypts the vault.
 */
const dataKey = (pin: string, lock: LockConfig): Buffer =>
  decrypt(pinKey(pin, lock.salt, lock.iter), lock.pin);

/** Lock settings for a new data key. The app derives with the stored count, and one iteration keeps tests fast. */
export function makeLock(pin: string, iter = 1): LockConfig {
  const salt = randomBytes(16).toString('base64');
  // These 32 random bytes are the data key. Only this encrypted copy of it is kept.
  const wrapped = encrypt(pinKey(pin, salt, iter), randomBytes(32));
  return { v: 1, salt, iter, pin: wrapped, len: pin.length, max: 20, autoLock: 1, wipe: false, bio: null };
}

/**
 * `iv` and `ct` sit beside `v` in one flat object, so `openVault` can hand the parsed vault
 * straight to `decrypt`.
 */
export const makeVault = (pin: string, lock: LockConfig, content: VaultContent): string =>
  JSON.stringify({ v: 1, ...encrypt(dataKey(pin, lock), Buffer.from(JSON.stringify(content))) });

export const openVault = (pin: string, lock: LockConfig, vault: string): VaultContent =>
  JSON.parse(decrypt(dataKey(pin, lock), JSON.parse(vault) as Encrypted).toString()) as VaultContent;
