/** Backup files: how they are named, encrypted with a passphrase, and told from any other file. */
import { fromB64, toB64 } from '../core/base/base64';
import { bytes, decryptText, encrypt, PBKDF2_ITERATIONS, pbkdf2Key, type Box } from '../core/base/crypto';
import { ymd } from '../core/base/dates';
import { carries } from '../core/store/restore';
import { isObject } from '../core/base/value';

const MARK = 'encrypted-backup';

/** An encrypted backup as it lies in its file. */
interface Envelope extends Box {
  zarn: typeof MARK;
  v: 1;
  exported: string;
  kdf: { salt: string; iter: number };
}

const NOT_A_BACKUP = 'this is not a Zarn backup file, or the file is incomplete';
const WRONG_PASSPHRASE = 'wrong passphrase';

/** Many times what a device can store: anything larger is another file, and reading it could end the app. */
const LARGEST = 100_000_000;
/** A file may ask for so many rounds that a device would be busy for hours. */
const MOST_ROUNDS = 10_000_000;

const WEEKDAYS = ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat'];

const named = (what: string, ending = '.json'): string => `zarn-backup-${what}${ending}`;

export const backupName = (encrypted: boolean): string =>
  named(ymd(Date.now()), encrypted ? '.encrypted.json' : '.json');

export const weekdayBackupName = (day: Date): string => named(WEEKDAYS[day.getDay()] ?? '');

export const monthBackupName = (day: Date): string => named(ymd(day).slice(0, 7));

/** The automatic backups that a linked storage can hold: one for each weekday, and those of this month and the last. */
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

/** What an encrypted backup holds. Whatever is wrong with it, the passphrase does not open it. */
export async function decryptBackup({ kdf, ...box }: Envelope, passphrase: string): Promise<unknown> {
  try {
    const { salt, iter } = kdf;
    if (!Number.isInteger(iter) || iter < 1 || iter > MOST_ROUNDS) throw new Error(WRONG_PASSPHRASE);
    return JSON.parse(await decryptText(await pbkdf2Key(passphrase, fromB64(salt), iter), box));
  } catch {
    throw new Error(WRONG_PASSPHRASE);
  }
}

/** The data in a text, or nothing where it can't be read. */
export function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** The data in a file, or nothing where it can't be read. */
export async function parsedFile(file: Blob): Promise<unknown> {
  try {
    return file.size > LARGEST ? null : parsed(await file.text());
  } catch {
    return null;
  }
}

/** Whether data is a backup: it holds a list of bookings, or one of equipment. */
export const isBackup = (copy: unknown): copy is object => carries(copy, 'bookings') || carries(copy, 'gear');

export function asBackup(copy: unknown): object {
  if (!isBackup(copy)) throw new Error(NOT_A_BACKUP);
  return copy;
}
