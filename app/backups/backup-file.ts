/** The backup file format: names, encryption and recognition. */
import { fromB64, toB64 } from '../core/base/base64';
import {
  bytes,
  decryptText,
  encrypt,
  PBKDF2_ITERATIONS,
  pbkdf2Key,
  type Encrypted,
} from '../core/base/crypto';
import { ymd } from '../core/base/dates';
import { parseUntrusted } from '../core/base/json';
import { carries } from '../core/store/restore';
import { isObject } from '../core/base/value';

const MARK = 'encrypted-backup';

/** The JSON of an encrypted backup file. */
interface Envelope extends Encrypted {
  zarn: typeof MARK;
  v: 1;
  exported: string;
  kdf: { salt: string; iter: number };
}

const NOT_A_BACKUP = 'this is not a Zarn backup file, or the file is incomplete';
const WRONG_PASSPHRASE = 'wrong passphrase';

/** In bytes. No backup is this large, and reading such a file could crash the page. */
const LARGEST = 100_000_000;
/** Caps the PBKDF2 iterations that a file can ask for, so that it can't keep the device busy for hours. */
const MOST_ROUNDS = 10_000_000;

const WEEKDAYS = ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat'];

const named = (what: string, ending = '.json'): string => `zarn-backup-${what}${ending}`;

export const backupName = (encrypted: boolean): string =>
  named(ymd(Date.now()), encrypted ? '.encrypted.json' : '.json');

export const weekdayBackupName = (day: Date): string => named(WEEKDAYS[day.getDay()] ?? '');

export const monthBackupName = (day: Date): string => named(ymd(day).slice(0, 7));

/** Returns the file names of the automatic backups: one per weekday, plus this month's and last month's. */
export function backupNames(day = new Date()): string[] {
  const months = [0, 1].map(back => new Date(day.getFullYear(), day.getMonth() - back, 1));
  return [...WEEKDAYS.map(weekday => named(weekday)), ...months.map(monthBackupName)];
}

export async function encryptBackup(text: string, passphrase: string): Promise<string> {
  const salt = bytes(16);
  const box = await encrypt(await pbkdf2Key(passphrase, salt), text);
  return JSON.stringify({
    zarn: MARK,
    v: 1,
    exported: new Date().toISOString(),
    kdf: { salt: toB64(salt), iter: PBKDF2_ITERATIONS },
    ...box,
  } satisfies Envelope);
}

export const isEncrypted = (copy: unknown): copy is Envelope => isObject(copy) && copy.zarn === MARK;

/** Decrypts and parses a backup. Every failure is reported as a wrong passphrase, since damage looks the same. */
export async function decryptBackup({ kdf, ...box }: Envelope, passphrase: string): Promise<unknown> {
  try {
    const { salt, iter } = kdf;
    if (!Number.isInteger(iter) || iter < 1 || iter > MOST_ROUNDS) throw new Error(WRONG_PASSPHRASE);
    return parseUntrusted(await decryptText(await pbkdf2Key(passphrase, fromB64(salt), iter), box));
  } catch {
    throw new Error(WRONG_PASSPHRASE);
  }
}

/** Returns null if the text is not JSON, or nested more deeply than any backup. */
export function parseJson(text: string): unknown {
  try {
    return parseUntrusted(text);
  } catch {
    return null;
  }
}

/** Returns null if the file is too large, unreadable or not JSON. */
export async function parseJsonFile(file: Blob): Promise<unknown> {
  try {
    return file.size > LARGEST ? null : parseJson(await file.text());
  } catch {
    return null;
  }
}

/** A backup is any object with a list of bookings or of equipment. */
export const isBackup = (copy: unknown): copy is object => carries(copy, 'bookings') || carries(copy, 'gear');

export function asBackup(copy: unknown): object {
  if (!isBackup(copy)) throw new Error(NOT_A_BACKUP);
  return copy;
}
