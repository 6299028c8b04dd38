/**
 * The device's database: held in memory, saved to localStorage, and observed through `subscribe`. A merge, restore
 * or reload replaces `db` with a new object, so keep ids across a change, never `db` or a record.
 */
import { uid } from '../base/text';
import { DATABASE } from '../keys';
import { same } from './compare';
import { lsGet } from './device';
import { readCopy, readDisk, writeDisk, type WriteRefusal } from './disk';
import { reportFailure, reportUnsaved, RESTORE_REFUSED, UNSAVED } from './failures';
import { changedFields, noteChanges, noteReplaced, type IsFilled } from './field-times';
import { holdsMore, mergeDb } from './merge';
import {
  blank,
  type Booking,
  type Database,
  type Draft,
  type ListName,
  type MoneyDocument,
  type PartName,
  type RecordOf,
  type SettingName,
  type Timed,
} from './model';
import { catchUpAfterPause, wasPaused } from './pause';
import { ALL_LISTS, PARTS, type SchemaName } from './schema';
import { time, withoutSurplus } from './shape';
import { editTime, newestIn, newestOf, outrank, stamps, stampValue } from './stamps';
import { unsealed } from './unsealed';

/**
 * Why subscribers are notified. "data": the database changed. "status": only the save or sync status changed.
 * "stored": pages must re-render from the stored values and discard text that is being typed.
 */
export type Reason = 'data' | 'status' | 'stored';

export interface SyncOptions {
  /** Don't show the status "saving" while only reading. */
  quiet?: boolean;
  /** If a sync is already running, wait for it instead of starting another. */
  join?: boolean;
}

/** The sync engine registers itself with `plugSync`. Without one, data stays on this device. */
export interface SyncEngine {
  /** Schedules an upload after a change. */
  schedulePush(): void;
  /** Runs one sync. It never rejects. */
  sync(options?: SyncOptions): Promise<void>;
  /** Cancels a scheduled upload and forgets the linked storage, without signing out. */
  forget(): void;
  /** Cancels a scheduled upload, signs out and unlinks the storage. The remote copy is not deleted. */
  unlink(): Promise<void>;
}

export let db: Database = blank();

let sealed = false;
/** True while memory holds unwritten changes, because the store is sealed or the write was refused. */
let dirty = false;
/** Why the last write was refused, or null if it succeeded. */
let refusal: WriteRefusal | null = null;
let pendingSync = false;
let rev = 0;
let writeQueued = false;
/** Set when another window erased the device. From then on, this window neither merges nor writes. */
let erased = false;
let engine: SyncEngine | null = null;
const subscribers = new Set<(reason: Reason) => void>();

// ---- Reading ----

/** A counter that every change, merge and reload increments. Comparing it is cheaper than comparing the data. */
export const revision = (): number => rev;
export const isSealed = (): boolean => sealed;
/** Returns the warning to show while the last write was refused, or an empty string. */
export const unsavedReason = (): string => (refusal ? UNSAVED[refusal] : '');

let serialized = { revision: -1, text: '' };
/** Returns the database as JSON. The text is cached, because each change needs it for localStorage and the vault. */
export function serialize(): string {
  if (serialized.revision !== rev) serialized = { revision: rev, text: JSON.stringify(db) };
  return serialized.text;
}

/** Returns indented JSON, as used for backup files and the copy in the linked storage. */
export const exportJSON = (): string => JSON.stringify(db, null, 2);

export const byId = <Name extends ListName>(
  list: Name,
  id: string | null | undefined,
): RecordOf<Name> | undefined => (db[list] as readonly RecordOf<Name>[]).find(record => record.id === id);

/** @returns a function that unsubscribes */
export function subscribe(listener: (reason: Reason) => void): () => void {
  subscribers.add(listener);
  return () => subscribers.delete(listener);
}

export function emit(reason: Reason = 'data'): void {
  // Iterate over a snapshot: a listener added meanwhile has rendered current data, and a removed one must not run.
  for (const listener of Array.from(subscribers))
    try {
      if (subscribers.has(listener)) listener(reason);
    } catch (failure) {
      // A listener that throws must not stop the other listeners or the sync.
      reportError(failure);
    }
}

// ---- The disk ----

function writeNow(): void {
  writeQueued = false;
  if (erased) return;
  if (sealed) dirty = true;
  else if (wasPaused()) {
    // The device may have been erased during the pause. This write would bring the data back.
    dirty = true;
    void catchUpAfterPause().then(() => {
      if (dirty) writeNow();
    });
  } else afterWrite(writeDisk(serialize()));
}

/** A refused change stays in memory, and the next change writes the whole database again. */
function afterWrite(result: WriteRefusal | null): void {
  const changed = result !== refusal;
  refusal = result;
  dirty = !!result;
  if (result) reportUnsaved(result);
  if (changed) emit('status');
}

/** Repeats a refused write, after space was freed. */
export function retryUnsaved(): void {
  if (refusal) persistLocal();
}

/** Queues a write as a microtask, so that a burst of changes is written once. */
export function persistLocal(): void {
  rev++;
  if (sealed) dirty = true;
  else if (!writeQueued) {
    writeQueued = true;
    queueMicrotask(() => {
      // Sealing or `flush` may have written already.
      if (writeQueued) writeNow();
    });
  }
}

/** Writes immediately instead of queueing. */
export function flush(): void {
  rev++;
  writeNow();
}

/**
 * Replaces the database with a restored one, but only if it can be stored: one that doesn't fit would make every later
 * write fail too.
 * @returns false if nothing was changed; the user has then been told
 */
export function replaceIfItFits(copy: Database): boolean {
  if (erased) return false;
  const refused = sealed ? null : writeDisk(JSON.stringify(copy));
  if (refused) {
    reportFailure({ code: 'unsaved', message: RESTORE_REFUSED[refused] });
    return false;
  }
  writeQueued = false;
  dirty = sealed;
  refusal = null;
  replace(copy);
  schedulePush();
  return true;
}

/** Reloads the database from localStorage. Unwritten changes are merged in, not lost. */
export function reload(): void {
  if (writeQueued) writeNow();
  // Another window removes the plain copy when it seals. That must not empty this one.
  if (lsGet(DATABASE) === null) return;
  const copy = readDisk();
  replace(dirty ? mergeDb(db, copy) : copy);
}

/** Re-renders all pages without changing data, for example after a page's view state changed. */
export function touch(): void {
  rev++;
  emit();
}

/** Re-renders all pages from the stored values, discarding text that is being typed. */
export const redraw = (): void => emit('stored');

/** Replaces the database in memory and notifies subscribers. Does not write it. */
export function replace(copy: Database): void {
  db = copy;
  rev++;
  emit();
}

// ---- Changing ----

/**
 * Call it before editing a record or setting in place, so that a merge can tell which of its fields the edit changed.
 * Without it, all of them count as changed. Records that are replaced by a new object don't need it.
 * @param before the previous version, if `record` was already edited
 * @returns a copy of the record as it was
 */
type Track = <T extends Timed>(of: SchemaName, record: T, before?: T, isFilled?: IsFilled) => T;

interface UpdateOptions {
  /** Set for data from another device, whose timestamps must not be moved. */
  keepTimes?: boolean;
}

/**
 * Runs a change, then saves, notifies subscribers and schedules a sync. The caller must set `updatedAt` on whatever it
 * changes, or the next merge undoes the edit. The linter therefore reserves this for the store, imports and sync:
 * features use the functions below.
 */
export function update(
  change: (db: Draft<Database>, track: Track) => void,
  { keepTimes = false }: UpdateOptions = {},
): true {
  const ahead = !keepTimes && time(db.updatedAt) > Date.now();
  const before = ahead ? new Map([...stamps(db)].map(held => [held.name, stampValue(held)])) : null;
  const held = ahead ? newestOf(db) : null;
  const draft = db as Draft<Database>;
  const lists = { ...db, ...Object.fromEntries(ALL_LISTS.map(list => [list, [...db[list]]])) };
  const tracked: (() => void)[] = [];
  change(draft, (of, record, before = structuredClone(record), isFilled) => {
    tracked.push(() => noteChanges(of, before, record, isFilled));
    return before;
  });
  const now = Date.now();
  const high = before && held ? outrank(db, held, (name, value) => before.get(name) !== value, now) : 0;
  for (const note of tracked) note();
  if (!keepTimes) noteReplaced(lists, db);
  draft.updatedAt = Math.max(now, time(db.updatedAt), high, keepTimes ? newestIn(db) : 0);
  persistLocal();
  emit();
  schedulePush();
  return true;
}

/**
 * Adds a record (with a new id if it has none), or replaces the whole record that has its id. To edit an existing
 * record, use `changeRecord`, which keeps concurrent changes to other fields.
 */
export function upsert<Name extends ListName>(
  list: Name,
  record: Omit<RecordOf<Name>, 'id'> & { id?: string },
): true {
  return update(db => {
    const records = db[list] as RecordOf<Name>[];
    const at = records.findIndex(({ id }) => id === record.id);
    const updatedAt = editTime(Math.max(time(records[at]?.updatedAt), time(db.deleted[record.id ?? ''])));
    const copy = { ...record, id: record.id || uid(), updatedAt } as RecordOf<Name>;
    if (at < 0) records.push(copy);
    else records[at] = copy;
  });
}

/**
 * Adds an example that the app makes by itself, unless there is a record with its id. It yields to every other version of
 * that record: on another device, the user may have turned it into a real one.
 */
export function addExample<Name extends ListName>(list: Name, record: RecordOf<Name>): void {
  if (byId(list, record.id)) return;
  update(db => {
    const updatedAt = time(db.deleted[record.id]) + 1;
    (db[list] as RecordOf<Name>[]).push({ ...record, updatedAt });
  });
}

export const RECORD_GONE = 'That was deleted meanwhile, so the change was not saved.';

/** Tells the user that what they were editing was deleted meanwhile. */
export function reportGone(): false {
  reportFailure({ code: 'gone', message: RECORD_GONE });
  return false;
}

/**
 * Edits a record as it is stored now, and timestamps it. The callback returns false if the line it was going to edit no
 * longer exists.
 * @returns false if nothing was stored; the user has then been told
 */
export function changeRecord<Name extends ListName>(
  list: Name,
  id: string | null | undefined,
  change: (record: Draft<RecordOf<Name>>) => void | boolean,
): boolean {
  const record = byId(list, id);
  let changed = false;
  if (record)
    update((_, track) => {
      track(list, record);
      changed = change(record as Draft<RecordOf<Name>>) !== false;
      if (changed) stamp(record);
    });
  return changed || reportGone();
}

/**
 * Edits and timestamps every record that matches, in one change.
 * @returns false if none matched, which is not reported as a failure
 */
export function changeRecords<Name extends ListName>(
  list: Name,
  where: (record: RecordOf<Name>) => boolean,
  change: (record: Draft<RecordOf<Name>>) => void,
): boolean {
  const matches = (db[list] as readonly RecordOf<Name>[]).filter(where);
  if (!matches.length) return false;
  return update((_, track) => {
    for (const record of matches) {
      track(list, record);
      change(record as Draft<RecordOf<Name>>);
      stamp(record);
    }
  });
}

type PartOf<Name extends PartName> = NonNullable<Booking[Name]>;
/** Only documents have a deletion mark. A removed budget or board would come back at the next merge. */
type Deletion<Name extends PartName> = Name extends 'quote' | 'invoice' ? null : never;

/**
 * Creates, edits or deletes a part of a booking, and timestamps the part. The callback receives the stored part (undefined
 * if there is none) and the booking, and may edit both. The booking gets a new timestamp only if its own fields changed.
 * The callback returns the part to store, null to delete a quote or invoice, or false if the line it was going to edit no
 * longer exists.
 * @returns false if nothing was stored; the user has then been told
 */
export function changePart<Name extends PartName>(
  bookingId: string,
  name: Name,
  change: (
    part: Draft<PartOf<Name>> | undefined,
    booking: Draft<Booking>,
  ) => PartOf<Name> | Deletion<Name> | false,
): boolean {
  const booking = byId('bookings', bookingId) as Draft<Booking> | undefined;
  let changed = false;
  if (booking)
    update((_, track) => {
      const before = track('bookings', booking);
      const part = change(booking[name] as Draft<PartOf<Name>> | undefined, booking);
      changed = part !== false;
      const { goneAt, gone } = PARTS[name];
      const deletedAt = time(goneAt && before[goneAt]);
      const at = editTime(Math.max(time(before[name]?.updatedAt), deletedAt));
      if (part) {
        const isNew = goneAt && !before[name];
        const origin = isNew && { origin: deletedAt ? { at, after: deletedAt } : { at } };
        Object.assign(booking, { [name]: { ...part, ...origin, updatedAt: at } });
        for (const mark of [goneAt, gone]) if (mark) delete booking[mark];
      } else if (part === null && goneAt && gone) {
        const { origin } = (before[name] ?? {}) as MoneyDocument;
        delete booking[name];
        Object.assign(booking, { [goneAt]: at, [gone]: { at, origin: origin?.at ?? 0 } });
      }
      if (changedFields('bookings', before, booking).length) stamp(booking);
    });
  return changed || reportGone();
}

/**
 * Edits a synced setting and timestamps it. Always stores, because a setting can't be deleted.
 * @param defaults values that the callback may fill in. They don't count as changed, and so replace nothing on other
 * devices.
 */
export const changeSetting = <Name extends SettingName>(
  name: Name,
  change: (setting: Draft<Database>[Name]) => void,
  defaults: Partial<Database[Name]> = {},
): true =>
  update((db, track) => {
    begin(db[name]);
    // The calendar link merges as a whole.
    if (name !== 'calSync') track<Timed>(name, db[name], { ...defaults, ...structuredClone(db[name]) });
    change(db[name]);
    stamp(db[name]);
  });

/** Stores what the app fills in by itself. It yields to whatever somebody entered, on any device, before or after. */
const fill = <T extends Timed>(of: SchemaName, record: Draft<T>, change: (record: Draft<T>) => void): true =>
  update(() => {
    const before = structuredClone(record) as Timed;
    change(record);
    Object.assign(record, { updatedAt: time(before.updatedAt) + 1 });
    noteChanges(of, before, record as Timed, () => true);
  });

/** Fills in a setting, such as the prices of a region or the profile of the sample data: see `fill`. */
export function fillSetting<Name extends SettingName>(
  name: Name,
  change: (setting: Draft<Database>[Name]) => void,
): true {
  const setting = (db as Draft<Database>)[name];
  begin(setting);
  return fill<Timed>(name, setting, () => change(setting));
}

/**
 * Adds what the app makes by itself to a record, such as the lines of a template: see `fill`.
 * @returns false if the record is gone; the user has then been told
 */
export function fillRecord<Name extends ListName>(
  list: Name,
  id: string,
  change: (record: Draft<RecordOf<Name>>) => void,
): boolean {
  const record = byId(list, id);
  return record ? fill(list, record as Draft<RecordOf<Name>>, change) : reportGone();
}

/**
 * Gives a setting that was never changed a timestamp that is earlier than any clock shows. Fields that the user doesn't fill
 * in then yield to those of any other device. Between two new devices, the one that was set up first wins.
 */
function begin(setting: { updatedAt?: number }): void {
  if (!time(setting.updatedAt)) setting.updatedAt = Math.round((Date.UTC(2100, 0) - Date.now()) / 10);
}

/** No clock shows an earlier time. A setting with an earlier timestamp was never changed by the user. */
const FIRST_CLOCK_TIME = Date.UTC(1980, 0);

/**
 * Stores what the user enters while setting something up. On a second device, that must not replace the full setting of the
 * first, so it counts as filled in until the setting is changed for the first time.
 */
export const startSetting: typeof fillSetting = (name, change) =>
  (time(db[name].updatedAt) < FIRST_CLOCK_TIME ? fillSetting : changeSetting)(name, change);

const stamp = (target: { updatedAt?: number }): void => void (target.updatedAt = editTime(target.updatedAt));

// ---- The lock and the linked storage ----

export const plugSync = (plugged: SyncEngine): void => void (engine = plugged);
export const syncEngine = (): SyncEngine | null => engine;

export function schedulePush(): void {
  if (sealed) pendingSync = true;
  else engine?.schedulePush();
}

/** Requests a sync that will run when the store is unsealed. */
export const deferSync = (): void => void (pendingSync = true);

/**
 * Merges another copy into the database.
 * @returns whether the result holds something that the other copy lacks
 */
export function mergeIn(copy: Database): boolean {
  // Drop the surplus here too, as `normalise` did in the other copy. Otherwise the two would always differ.
  const merged = mergeDb(withoutSurplus(db), copy);
  if (!same(merged, db)) replace(merged);
  return holdsMore(merged, copy);
}

/**
 * Merges the copy in localStorage: it may be the only record of what another window saved while this one was
 * sealed.
 */
function takeDisk(): void {
  const copy = readCopy(lsGet(DATABASE));
  if (copy && mergeIn(copy)) dirty = true;
}

/** Discards the data in memory and stops all further merges and writes. */
export function discardAfterErase(): void {
  erased = true;
  refusal = null;
  dirty = false;
  writeQueued = false;
  db = blank();
  rev++;
}
export const wasErased = (): boolean => erased;

/** Unseals without merging, so that an erase can write the blank database. */
export function unsealForErase(): void {
  sealed = false;
  dirty = false;
}

/**
 * While sealed, nothing is written and changes wait in memory. Unsealing merges the stored copy and writes
 * synchronously, so that a `reload` right afterwards sees those changes.
 * @param fresh set at start-up, when memory is blank and the caller reloads next
 */
export function setSealed(on: boolean, fresh = false): void {
  if (on) {
    if (writeQueued) writeNow();
    sealed = true;
    return;
  }
  const was = sealed;
  sealed = false;
  if (fresh) dirty = false;
  else if (was && !erased) takeDisk();
  if (dirty) flush();
  if (pendingSync) {
    pendingSync = false;
    void engine?.sync({ quiet: true });
  }
  if (was && !fresh) unsealed.emit();
}

db = readDisk();
