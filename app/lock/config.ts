/** The lock settings: reading and saving them, and reconciling them with what other windows wrote. */
import type { Encrypted } from '../core/base/crypto';
import { signal } from '../core/base/signal';
import { isObject } from '../core/base/value';
import { LOCK } from '../core/keys';
import { lsGet, lsSet } from '../core/store/device';
import { PIN_MAX } from '../core/ui/pin';

/** The second wrapped copy of the data key, opened by fingerprint or face. */
export interface BioRecord {
  /** The credential's raw id, as base64url. */
  id: string;
  /** The credential's public key (SubjectPublicKeyInfo) as base64, if the platform provided it. */
  pub: string | null;
  /** The COSE algorithm of `pub`. */
  alg: number | null;
  /** "prf": the authenticator produces the wrapping key. "device": it only gates a key kept in IndexedDB. */
  mode: 'prf' | 'device';
  prfSalt: string;
  wrap: Encrypted;
}

/** The lock settings. They hold no secret in the clear, so they are stored as plain JSON. */
export interface LockConfig {
  v: number;
  salt: string;
  iter: number;
  /** The data key, encrypted with the key derived from the PIN. */
  pin: Encrypted;
  /** The number of digits in the PIN. */
  len?: number;
  /** The longest PIN allowed when this one was chosen. Absent while the limit was 8. */
  max?: number;
  /** Salts of the PINs that this one replaced, oldest first. They order changes between windows without a clock. */
  past?: string[];
  /** Wrong PINs since the last unlock. */
  attempts?: number;
  /** When the wait after a wrong PIN ends, in epoch ms. Read only if `left` is missing: the clock can be set forward. */
  until?: number;
  /** What is left of that wait, in ms. It shrinks only while the app runs. */
  left?: number;
  /** Minutes away before the app locks, or -1 for only when it is closed. */
  autoLock?: number;
  /** Erase the device after too many wrong PINs. */
  wipe?: boolean;
  bio?: BioRecord | null;
}

/** When the app locks after the user leaves it. */
export const AUTO_LOCK = [
  [0, 'Straight away'],
  [1, 'After 1 minute'],
  [5, 'After 5 minutes'],
  [15, 'After 15 minutes'],
  [-1, 'Only when Zarn is closed'],
] as const;

/** Stored just before `removePin` removes the settings, so that other windows don't take the removal for an erase. */
export const PIN_REMOVED = '{"removed":true}';

const OLD_PIN_MAX = 8;

let held: LockConfig | null = null;

/** Fires when the settings change, when the data key is dropped, and when the vault finds or loses its room. */
export const { on: onChange, emit: notifyChange } = signal();

/** Fires after this window has caught up with settings that another window wrote. */
export const changedElsewhere = signal();

export const enabled = (): boolean => held !== null;
export const config = (): LockConfig | null => held;

/** The chosen row of `AUTO_LOCK`. A missing or unknown value counts as 1 minute. */
export const autoLockChoice = (): (typeof AUTO_LOCK)[number] =>
  AUTO_LOCK.find(([minutes]) => minutes === held?.autoLock) ?? AUTO_LOCK[1];

/** Whether the PIN was chosen under the old length limit, and the user hasn't been offered a longer one yet. */
export const offerDue = (): boolean => !!held && (held.max ?? OLD_PIN_MAX) < PIN_MAX;

/** Returns the settings in a JSON text, or null if it lacks what the PIN needs to open the data key. */
export function parseConfig(text: unknown): LockConfig | null {
  try {
    const { salt, iter, pin }: Record<string, unknown> = JSON.parse(String(text)) ?? {};
    const complete =
      typeof salt === 'string' &&
      typeof iter === 'number' &&
      isObject(pin) &&
      typeof pin.iv === 'string' &&
      typeof pin.ct === 'string';
    return complete ? (JSON.parse(String(text)) as LockConfig) : null;
  } catch {
    return null;
  }
}

/** Returns the stored settings, or null if no PIN is set. */
export const readCfg = (): LockConfig | null => parseConfig(lsGet(LOCK));

/** Makes this window use the settings, without storing them. */
export function holdCfg(cfg: LockConfig | null): void {
  held = cfg;
  notifyChange();
}

/** Returns false if storage refused the write. This window uses the settings either way. */
export function saveCfg(cfg: LockConfig | null): boolean {
  const stored = lsSet(LOCK, cfg && JSON.stringify(cfg));
  holdCfg(cfg);
  return stored;
}

export function setOption(change: Partial<LockConfig>): void {
  if (held) saveCfg({ ...held, ...change });
}

const pastOf = (cfg: LockConfig): string[] => (Array.isArray(cfg.past) ? cfg.past : []);

/** The `past` list after one more salt has been replaced. */
export const pastSaltsWith = (cfg: LockConfig, salt: string): string[] =>
  [...new Set([...pastOf(cfg), salt])].slice(-8);

/**
 * Whether the stored settings still wrap this window's data key. They don't after an erase, or when another window won
 * the race to set the first PIN.
 */
export function keyStillValid(): boolean {
  const stored = readCfg();
  return !!held && !!stored && haveSameKey(held, stored);
}

/** The salts of the PIN and of those that it replaced. They identify the data key. */
export const saltsOf = (cfg: LockConfig): string[] => [cfg.salt, ...pastOf(cfg)];

/** Whether both settings wrap the same data key. Settings that descend from the same first PIN share a salt. */
export function haveSameKey(one: LockConfig, other: LockConfig): boolean {
  const salts = saltsOf(one);
  return saltsOf(other).some(salt => salts.includes(salt));
}

/** Takes the settings that another window wrote, or overwrites them if that window wrote an outdated copy. */
export function takeConfig(): void {
  const [was, stored] = [held, readCfg()];
  if (!was || !stored) return;
  if (isStale(stored, was)) {
    const { left } = (stored.attempts ?? 0) > (was.attempts ?? 0) ? stored : was;
    saveCfg({
      ...was,
      attempts: Math.max(was.attempts ?? 0, stored.attempts ?? 0),
      until: Math.max(was.until ?? 0, stored.until ?? 0),
      left,
    });
  } else holdCfg(stored);
  changedElsewhere.emit();
}

/** Takes a newer PIN, or a higher count of wrong PINs, that localStorage lost in a crash. */
export function adoptSavedConfig(saved: LockConfig): void {
  if (!held || !haveSameKey(held, saved)) return;
  if (isStale(held, saved)) saveCfg(saved);
  else if ((saved.attempts ?? 0) > (held.attempts ?? 0))
    setOption({ attempts: saved.attempts, until: saved.until, left: saved.left });
  else return;
  changedElsewhere.emit();
}

function isStale(stored: LockConfig, held: LockConfig): boolean {
  const replaced = pastOf(held).includes(stored.salt) && !pastOf(stored).includes(held.salt);
  // A window that started with older settings, which have no `max`, writes all of them back.
  const isOlder = stored.salt === held.salt && held.max !== undefined && stored.max === undefined;
  return replaced || isOlder;
}
