/** Everything the lock knows in this window. It lives in memory only, so a reload forgets the data key. */
import type { Box } from '../core/base/crypto';
import { signal } from '../core/base/signal';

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
  wrap: Box;
}

/** The lock settings. They hold no secret in the clear, so they are stored as plain JSON. */
export interface LockConfig {
  v: number;
  salt: string;
  iter: number;
  /** The data key, encrypted with the key derived from the PIN. */
  pin: Box;
  /** The number of digits in the PIN. */
  len?: number;
  /** The longest PIN allowed when this one was chosen. Absent while the limit was 8. */
  max?: number;
  /** Salts of the PINs that this one replaced, oldest first. They order changes between windows without a clock. */
  past?: string[];
  /** Wrong PINs since the last unlock. */
  attempts?: number;
  /** No PIN may be tried before this time, in epoch ms. */
  until?: number;
  /** Minutes away before the app locks, or -1 for only when it is closed. */
  autoLock?: number;
  /** Erase the device after too many wrong PINs. */
  wipe?: boolean;
  bio?: BioRecord | null;
}

/** Values of the sealed keys (tokens, the user's location), by key. */
export type Extras = Record<string, string>;

type Timer = ReturnType<typeof setTimeout> | undefined;

interface LockState {
  cfg: LockConfig | null;
  /** The data key. The raw bytes are needed to wrap it for a new PIN or biometric. */
  raw: Uint8Array<ArrayBuffer> | null;
  key: CryptoKey | null;

  /** The last known values of the sealed keys, used while they are absent from localStorage. */
  extras: Extras;
  /** Writes to sealed keys that only the next vault can carry: removals, and anything written while sealed. */
  extraChanges: Map<string, string | null>;
  /** The store's revision when `lastDb` was taken, or -1. */
  vaultRev: number;
  /** The database text that the stored vault is known to contain. */
  lastDb: string | null;
  /** The extras that the stored vault contains, as JSON. */
  vaultExtras: string | null;
  /** The start of the vault that this window last wrote or merged. It includes the IV, so it identifies one write. */
  vaultHead: string | null;
  /** The scheduled vault rewrite. */
  pending: Timer;
  /** The end of the operation chain. */
  op: Promise<void>;
  /** The last vault write found no room, so the data stays unencrypted. */
  plain: boolean;
  /** Changes made while sealed were written in plain, because they couldn't reach the vault. */
  leftInPlain: boolean;
  fullWarned: number;

  /** The lock screen is up, or will be as soon as the page is visible. */
  locked: boolean;
  hiddenAt: number;
  /** The auto-lock timer. */
  timer: Timer;
  unloading: boolean;
  /** Releases the start-up that waits for the first unlock. */
  resolveBoot: (() => void) | null;
  /** Wakes `ensurePin` at the next unlock. */
  onUnlock: (() => void) | null;
  /** The start-up has reached the PIN set-up. */
  pastTerms: boolean;

  screen: HTMLElement | null;
  /** A typed PIN is being checked. */
  checking: boolean;
  /** Renders the lock screen's dots again. */
  repaint: (() => void) | null;
  /** Updates the lock screen's message about the wait and the tries left. */
  retell: (() => void) | null;
  /** The last unlock was by PIN, not by biometric. */
  byPin: boolean;
  /** The offer of a longer PIN, while it loads or is on screen. */
  offer: Promise<void> | null;
  dropOffer: ((answered?: boolean) => void) | null;
}

export const state: LockState = {
  cfg: null,
  raw: null,
  key: null,
  extras: {},
  extraChanges: new Map(),
  vaultRev: -1,
  lastDb: null,
  vaultExtras: null,
  vaultHead: null,
  pending: undefined,
  op: Promise.resolve(),
  plain: false,
  leftInPlain: false,
  fullWarned: 0,
  locked: false,
  hiddenAt: 0,
  timer: undefined,
  unloading: false,
  resolveBoot: null,
  onUnlock: null,
  pastTerms: false,
  screen: null,
  checking: false,
  repaint: null,
  retell: null,
  byPin: false,
  offer: null,
  dropOffer: null,
};

/** Fires when the settings or `state.plain` change, and when the data key is dropped. */
export const { on: onChange, emit: notifyChange } = signal();

export const isLocked = (): boolean => state.locked;

/** Forgets the settings, the key and the secrets, so that this window can't write anything of an erased device. */
export function letGo(): void {
  clearTimeout(state.pending);
  state.cfg = state.raw = state.key = null;
  state.extras = {};
  state.extraChanges.clear();
  notifyChange();
}
