/** Works out the age of the newest off-device copy, and reminds the user if it is old or missing. */
import { count, withoutFullStop } from '../core/base/text';
import { BACKUP_NUDGED_AT, BACKUP_SAVED_AT, LAST_CLOUD_BACKUP, SYNCED_AT } from '../core/keys';
import { remind } from '../core/ui/messages';
import { cloud, cloudKnown, sync } from '../core/store/cloud';
import { db } from '../core/store/database';
import { lsGet, lsJson, lsSet } from '../core/store/device';
import { deletesUnvisited } from '../core/store/keep';
import { isObject } from '../core/base/value';
import { time } from '../core/store/shape';
import { settingsLink } from '../core/ui/place-link';

const DAY = 86_400_000;
const STALE_DAYS = 7;
const REMIND_EVERY = 3 * DAY;

interface Health {
  /**
   * "warn" when the newest copy is old, "syncing" when it is old but a sync is replacing it, "none" when there is none,
   * "empty" when there is nothing to copy yet.
   */
  level: 'ok' | 'warn' | 'syncing' | 'none' | 'empty';
  /** Whole days since the newest copy. */
  days: number;
  /** The sentence shown to the user. */
  text: string;
}

export function health(): Health {
  const automatic = lsJson(LAST_CLOUD_BACKUP);
  const copies = [
    { at: time(lsGet(SYNCED_AT)), via: cloud.adapter?.label ?? 'cloud storage' },
    { at: time(lsGet(BACKUP_SAVED_AT)), via: 'backup file' },
    { at: isObject(automatic) ? time(automatic.at) : 0, via: 'automatic cloud backup' },
  ].filter(({ at }) => at > 0);
  if (!copies.length) {
    return hasOwnData()
      ? {
          level: 'none',
          days: Infinity,
          text: `No copy of your data exists anywhere but this device.${deletion()}`,
        }
      : { level: 'empty', days: Infinity, text: 'Nothing to back up yet.' };
  }
  const newest = copies.reduce((best, copy) => (copy.at > best.at ? copy : best));
  // The clock may have been set back since.
  const days = Math.max(0, Math.floor((Date.now() - newest.at) / DAY));
  const when = days === 0 ? 'today' : days === 1 ? 'yesterday' : `${days} days ago`;
  const isSyncing = cloud.adapter && cloud.status !== 'error' && cloud.status !== 'needs-permission';
  return {
    level: days <= STALE_DAYS ? 'ok' : isSyncing ? 'syncing' : 'warn',
    days,
    text: `Last off-device copy: ${when} (${newest.via}).`,
  };
}

const deletion = (): string =>
  deletesUnvisited()
    ? ' This browser deletes it once you have used the browser for seven days without opening Zarn.'
    : '';

/** The practice job and the sample people, which the tutorials make, are no reason to remind anyone of a backup. */
const hasOwnData = (): boolean =>
  db.bookings.some(({ practice }) => !practice) ||
  db.crew.some(({ sample }) => !sample) ||
  db.gear.length + db.venues.length > 0;

/** Returns the warning to show if today's automatic backup failed, or an empty string. */
export const backupTrouble = (): string =>
  cloud.adapter && cloud.backupError
    ? `Today’s automatic backup could not be written to ${cloud.adapter.label}: ${withoutFullStop(cloud.backupError)}. Zarn tries again with the next change.`
    : '';

/** Shows the backup reminder, at most every three days. Called once at start-up, whose sync may make it unnecessary. */
export async function nudgeIfStale(): Promise<void> {
  await cloudKnown;
  await sync({ quiet: true, join: true });
  const { level, days } = health();
  if (level !== 'warn' && level !== 'none') return;
  if (Date.now() - time(lsGet(BACKUP_NUDGED_AT)) < REMIND_EVERY) return;
  lsSet(BACKUP_NUDGED_AT, String(Date.now()));
  const trouble =
    level === 'none'
      ? `Your data only exists on this device.${deletion()}`
      : `No off-device copy for ${count(days, 'day')}.`;
  remind([`${trouble} `, settingsLink('Storage, sync & backups'), '.'], 1500);
}
