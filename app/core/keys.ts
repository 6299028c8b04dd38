/**
 * Every key that the app keeps on the device: whose it is, whether "Erase everything" keeps it, and whether the lock
 * takes it off the disk while the app is closed. A key that is not listed is erased, and never sealed.
 */

interface DeviceKey {
  /** The folder that writes it. */
  owner: string;
  /** A preference of the device, not a person's data: an erase leaves it. */
  kept?: true;
  /** Personal or secret: lives only in the vault while the app is sealed. */
  sealed?: true;
}

export const DATABASE = 'huvo-db-v1';
/** A stored database that could not be read, put aside so that nothing writes over it. */
export const DAMAGED = 'huvo-db-damaged';
export const ERASING = 'huvo-erasing';
/** In the tab's own store: a sentence that the next start says once. */
export const WIPED = 'huvo-wiped';
export const TERMS = 'huvo-terms';
export const PREFS = 'huvo-prefs';
export const TAB = 'huvo-tab';
/** When this device and the linked storage were last in step. */
export const SYNCED_AT = 'huvo-sync-at';
/** The last automatic backup in the linked storage. */
export const CLOUD_BACKUP = 'huvo-backup-cloud';
export const BACKUP_SAVED_AT = 'huvo-backup-export';
export const BACKUP_NUDGED_AT = 'huvo-backup-nudge';

export const KEYS: Record<string, DeviceKey> = {
  [DATABASE]: { owner: 'core', sealed: true },
  [DAMAGED]: { owner: 'core', sealed: true },
  [ERASING]: { owner: 'core' },
  [TERMS]: { owner: 'core', kept: true },
  [PREFS]: { owner: 'core', kept: true },
  [TAB]: { owner: 'core', kept: true },
  'huvo-provider': { owner: 'core' },
  [SYNCED_AT]: { owner: 'core' },
  'huvo-feed-url': { owner: 'core', sealed: true },
  [CLOUD_BACKUP]: { owner: 'core' },
  [BACKUP_SAVED_AT]: { owner: 'core' },
  [BACKUP_NUDGED_AT]: { owner: 'core' },
  'huvo-stdday': { owner: 'bookings', kept: true },
  'huvo-breakdefault': { owner: 'bookings', kept: true },
  'huvo-wx-units': { owner: 'field', kept: true },
  'huvo-hours-range': { owner: 'bookings', kept: true },
  'huvo-notify': { owner: 'bookings', kept: true },
  'huvo-me-code': { owner: 'resources' },
  'huvo-service-nudge': { owner: 'resources' },
  'huvo-import-room': { owner: 'resources' },
  'huvo-loc': { owner: 'field', sealed: true },
  'huvo-wx': { owner: 'field', sealed: true },
  'huvo-units': { owner: 'field', kept: true },
  'huvo-decl': { owner: 'field', kept: true },
  'huvo-eyeh': { owner: 'field', kept: true },
  'huvo-cal': { owner: 'field' },
  'huvo-tour': { owner: 'help', kept: true },
  'huvo-tour-at': { owner: 'help', kept: true },
};

export const keptByErase = (key: string): boolean => Object.hasOwn(KEYS, key) && KEYS[key]?.kept === true;
