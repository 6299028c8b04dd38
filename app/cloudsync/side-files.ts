/** The files written next to the copy. A failure here is recorded separately and never fails the sync. */
import { monthBackupName, weekdayBackupName } from '../backups/backup-file';
import { todayISO } from '../core/base/dates';
import { isObject } from '../core/base/value';
import { LAST_CLOUD_BACKUP } from '../core/keys';
import { auxWriter, cloud } from '../core/store/cloud';
import { db } from '../core/store/database';
import { lsJson, lsSet } from '../core/store/device';
import { messageOf, type StorageAdapter } from './adapter';
import { stillLinked } from './linked';

/** Writes the weekday's backup once per local day, and the month's backup once per month. */
export async function autoBackup(adapter: StorageAdapter, text: string): Promise<void> {
  if (!adapter.writeExtra || !stillLinked(adapter)) return;
  const day = todayISO();
  const month = day.slice(0, 7);
  const stored = lsJson(LAST_CLOUD_BACKUP);
  const last = isObject(stored) ? stored : {};
  if (last.day === day) return;

  const name = weekdayBackupName(new Date());
  const names = last.month === month ? [name] : [name, monthBackupName(new Date())];
  try {
    for (const each of names) {
      await adapter.writeExtra(each, text);
      if (!stillLinked(adapter)) return;
    }
    lsSet(LAST_CLOUD_BACKUP, JSON.stringify({ day, month, at: Date.now(), name, provider: adapter.id }));
    cloud.backupError = '';
  } catch (error) {
    if (stillLinked(adapter)) cloud.backupError = messageOf(error) || 'it could not be written';
  }
}

export async function writeFeed(adapter: StorageAdapter): Promise<void> {
  if (!stillLinked(adapter) || !db.calSync.feed || !auxWriter || !adapter.writeAux) return;
  try {
    const feed = await auxWriter();
    if (!stillLinked(adapter)) return;
    await adapter.writeAux(feed);
    cloud.feedError = '';
  } catch (error) {
    if (stillLinked(adapter)) cloud.feedError = messageOf(error);
  }
}
