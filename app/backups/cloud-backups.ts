/** Lists the automatic backups in the linked storage, and restores the one that the user picks. */
import { h, nodes, type Child } from '../core/base/element';
import { count, withoutFullStop } from '../core/base/text';
import { backupNames, isBackup, parseJson } from './backup-file';
import { backupTrouble } from './backup-health';
import { cloud, reconnectNeeded } from '../core/store/cloud';
import { replaceAll } from '../core/store/restore';
import { cloudRestoreQuestion } from './restore-question';
import { time } from '../core/store/shape';
import { button } from '../core/ui/components';
import { facts } from '../core/ui/facts';
import { ask, toast } from '../core/ui/messages';
import { sheet } from '../core/ui/sheet';

/**
 * A backup that could be read: the parsed object that a restore would write, with the details for
 * its card.
 */
interface Found {
  name: string;
  backup: object;
  bookings: number;
  /**
   * In milliseconds. Zero is shown as "unknown" and sorts last.
   */
  savedAt: number;
}

/**
 * Returns null for any text that is not a backup, so the caller can skip damaged and foreign files
 * without an error.
 */
function asFound(name: string, text: string): Found | null {
  const backup = parseJson(text);
  if (!isBackup(backup)) return null;
  const { bookings, updatedAt } = backup as { bookings?: unknown; updatedAt?: unknown };
  // A file with only an equipment list is a backup too, so the bookings may be missing and then
  // count as 0.
  return { name, backup, bookings: Array.isArray(bookings) ? bookings.length : 0, savedAt: time(updatedAt) };
}

const card = ({ name, backup, bookings, savedAt }: Found, done: () => void): HTMLElement => {
  const restore = async (): Promise<void> => {
    // If the user declines or replaceAll() reports no success, the list stays open for another
    // choice.
    if (!(await ask(cloudRestoreQuestion(name, backup))) || !replaceAll(backup)) return;
    done();
    toast('Restored');
  };
  const saved = savedAt ? new Date(savedAt).toLocaleString() : 'unknown';
  return h(
    'button',
    { type: 'button', class: 'card', onclick: restore },
    h('b', null, name),
    h('span', { class: 'muted' }, facts(count(bookings, 'booking'), `saved ${saved}`)),
  );
};

/** Renders the result of the search: the backups found, the error, or a note that there are none. */
function outcome(found: Found[], trouble: string, label: string, close: () => void): Child {
  // Backups that were found take precedence over any trouble, so one failed read doesn't hide the
  // rest. A file saved at 2000 comes before one saved at 1000.
  if (found.length) return found.toSorted((a, b) => b.savedAt - a.savedAt).map(backup => card(backup, close));
  if (!trouble)
    return h(
      'p',
      null,
      'No automatic backups yet. They are written once a day after a change, next to the database in your storage. ',
      backupTrouble(),
    );
  const again = (): void => {
    // The new search opens a sheet of its own, so the old one has to go first.
    close();
    void restoreFromCloud();
  };
  return [
    h(
      'p',
      { class: 'warn' },
      `Zarn could not list the backups in ${label}: ${withoutFullStop(trouble)}. Check the connection and try again.`,
    ),
    button('Try again', again),
  ];
}

/**
 * Opens the sheet at once, then tries the nine possible names one after another and fills the
 * sheet at the end. The user can close it during any of these reads.
 */
export async function restoreFromCloud(): Promise<void> {
  // Held for the whole search, so that all names are read from the same storage even if another
  // one is linked meanwhile.
  const storage = cloud.adapter;
  if (!storage?.readExtra) return toast('Link a cloud storage first, such as Google Drive or iCloud');
  const { label } = storage;

  // Set to false when the sheet closes, and checked after each read, whether it succeeded or
  // failed.
  let open = true;
  const list = h('div', { class: 'stack' }, h('p', { role: 'status' }, 'Looking for backups…'));
  const { close } = sheet('Restore a cloud backup', list, { onClose: () => (open = false) });

  const found: Found[] = [];
  let trouble = '';
  for (const name of backupNames()) {
    try {
      const backup = asFound(name, (await storage.readExtra(name)) ?? '');
      if (backup) found.push(backup);
    } catch (failure) {
      // The user has closed the list. The next sync also finds that a sign-in has expired.
      if (!open) return;
      const { name: kind, message } = failure as Error;
      // The remaining reads need the same sign-in, so the search ends here and points the user to
      // where it can be renewed.
      if (kind === 'NotAllowedError') {
        close();
        reconnectNeeded(message);
        return toast(
          `${label} wants you to sign in again before backups can be listed: open Storage, sync & backups in the menu, then tap Sign in again.`,
        );
      }
      // Other failures don't stop the search. Only the last message is kept, and it is shown only
      // if no backup was found.
      trouble = message || 'no answer';
    }
    // Saves the remaining reads once nobody is looking at the list.
    if (!open) return;
  }

  list.replaceChildren(
    ...nodes(
      outcome(found, trouble, label, close),
      h(
        'p',
        { class: 'muted small' },
        'Zarn keeps one backup per weekday and one per month, so a mistake can be undone for about a week, or a month.',
      ),
    ),
  );
}
