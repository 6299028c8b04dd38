/** Exports and imports backup files, plain or encrypted. */
import { reason } from '../core/base/text';
import { BACKUP_SAVED_AT } from '../core/keys';
import { files } from '../core/native';
import {
  asBackup,
  backupName,
  decryptBackup,
  encryptBackup,
  isEncrypted,
  parseJsonFile,
} from './backup-file';
import { db, exportJSON, touch } from '../core/store/database';
import { lsSet } from '../core/store/device';
import { carries, replaceAll } from '../core/store/restore';
import { ALL_LISTS } from '../core/store/schema';
import { restoreQuestion } from './restore-question';
import { askSecret } from '../core/ui/ask-secret';
import { whenUncovered } from '../core/ui/cover';
import { ask, busy, toast } from '../core/ui/messages';
import { saveOrShare } from '../core/ui/save-or-share';

const TITLE = 'Passphrase for this backup';
const CAUTION =
  'Anyone with the file and this passphrase can open it, and a forgotten passphrase cannot be recovered.';

/** Browsers provide `crypto.subtle` only on https and localhost. */
const canEncrypt = (): boolean => !!globalThis.crypto?.subtle;
const NEEDS_HTTPS = 'encrypted backups need Zarn to be opened at a secure (https) address';

async function encryptedText(): Promise<string | null> {
  if (!canEncrypt()) throw new Error(NEEDS_HTTPS);
  const passphrase = await askSecret({
    title: TITLE,
    confirm: true,
    numeric: false,
    minLength: 8,
    intro: CAUTION,
  });
  return passphrase === null ? null : busy('Encrypting the backup…', encryptBackup(exportJSON(), passphrase));
}

export async function exportFile({ encrypted = false } = {}): Promise<void> {
  let text: string | null;
  try {
    text = encrypted ? await encryptedText() : exportJSON();
  } catch (failure) {
    return toast(`Could not save: ${reason(failure)}.`);
  }
  if (text === null || !(await saveOrShare(text, backupName(encrypted), 'application/json'))) return;
  noteFile();
  toast(encrypted ? 'Encrypted backup saved' : 'Backup saved');
}

/** Notes that a file holds everything that is stored here now. */
function noteFile(): void {
  lsSet(BACKUP_SAVED_AT, String(Date.now()));
  // Re-render, because several pages show the age of the newest backup.
  touch();
}

/** Returns the backup in a file, or null if the user cancelled the passphrase prompt. Throws if it is not a backup. */
async function read(file: File): Promise<object | null> {
  const copy = await busy('Reading the file…', parseJsonFile(file));
  if (!isEncrypted(copy)) return asBackup(copy);
  if (!canEncrypt()) throw new Error(NEEDS_HTTPS);
  const passphrase = await askSecret({ title: TITLE, numeric: false, minLength: 1 });
  return passphrase === null
    ? null
    : asBackup(await busy('Opening the backup…', decryptBackup(copy, passphrase)));
}

/** Restores a backup file, after the user confirms what it will replace. */
export async function importData(file: File): Promise<void> {
  try {
    const backup = await read(file);
    if (!backup) return;
    // The app may have locked while the file picker was open.
    await whenUncovered();
    if (!(await ask(restoreQuestion(backup))) || !replaceAll(backup)) return;
    // Lists that the file doesn't carry have stayed, and are in no file.
    if (ALL_LISTS.every(list => !db[list].length || carries(backup, list))) noteFile();
    toast('Imported');
  } catch (failure) {
    toast(`Import failed: ${reason(failure)}.`);
  }
}

/** Handles the `change` event of a file input. */
export async function importFile({ target }: Event): Promise<void> {
  const box = target as HTMLInputElement;
  const file = box.files?.[0];
  // Clear the input, or choosing the same file again would fire no event.
  box.value = '';
  if (file) await importData(file);
}

/** Imports a backup chosen in the phone shell's file picker. */
export async function importFromPicker(): Promise<void> {
  let file: File | null;
  try {
    file = await files.open(['json']);
  } catch (failure) {
    return toast(`Could not open: ${reason(failure)}`);
  }
  if (file) await importData(file);
}
