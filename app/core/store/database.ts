/**
 * The one database of the device: in memory, on the disk, and told to whoever shows or copies it. Everything reads the
 * current `db` and changes it only through `update`, or the operations built on it. `db` is replaced whole by a merge, a
 * restore or a reload, so nobody keeps a reference to it or to a record across a change.
 */
import { uid } from '../base/text';
import { DATABASE } from '../keys';
import { same } from './compare';
import { lsGet } from './device';
import { readCopy, readDisk, writeDisk, type Refusal } from './disk';
import { reportFailure, reportUnsaved, RESTORE_REFUSED, UNSAVED } from './failures';
import { holdsMore, mergeDb } from './merge';
import { blank, type Booking, type Database, type Draft, type ListName, type RecordOf } from './model';
import { time, youngMarks } from './shape';
import { newestIn, newestOf, outrank, stamps, valueOf } from './stamps';
import { unsealed } from './unsealed';

/**
 * Why subscribers are told: "data" after a change, a load or a merge; "status" when only the sync status changed;
 * "stored" when pages must draw from what is stored, without putting back what was being typed.
 */
export type Reason = 'data' | 'status' | 'stored';

export interface SyncOptions {
  /** Don't show the status "saving" while only reading. */
  quiet?: boolean;
  /** If a sync is already running, wait for it instead of starting another. */
  join?: boolean;
}

/** What copies the database to a linked storage. It plugs itself in; without one, everything stays on this device. */
export interface SyncEngine {
  /** A change was made: copy it soon. */
  schedulePush(): void;
  /** Runs one sync. It never rejects. */
  sync(options?: SyncOptions): Promise<void>;
  /** Drop a copy that was about to be made, and forget the linked storage without signing out. */
  forget(): void;
  /** Drop a copy that was about to be made, sign out and unlink the storage. The copy in it stays. */
  unlink(): Promise<void>;
}

export let db: Database = blank();

let sealed = false;
/** Memory holds what the disk could not take: sealed, or out of room. */
let dirty = false;
/** Why the last write was refused, or null if it succeeded. */
let refusal: Refusal | null = null;
let pendingSync = false;
let rev = 0;
let writeQueued = false;
/** Another window erased this device: nothing is taken in or written any more. */
let letGo = false;
let engine: SyncEngine | null = null;
const subscribers = new Set<(reason: Reason) => void>();

// ---- Reading ----

/** Raised by every change, merge and reload: cheaper to compare than the data. */
export const revision = (): number => rev;
export const isSealed = (): boolean => sealed;
/** While changes exist only in memory because the write was refused, the sentence that says so. Otherwise empty. */
export const unsavedReason = (): string => (refusal ? UNSAVED[refusal] : '');
export const serialize = (): string => JSON.stringify(db);
/** The text of backup files and of the copy in a linked storage. */
export const exportJSON = (): string => JSON.stringify(db, null, 2);

export const byId = <Name extends ListName>(
  list: Name,
  id: string | null | undefined,
): RecordOf<Name> | undefined => (db[list] as readonly RecordOf<Name>[]).find(record => record.id === id);

/** @returns the way to stop listening */
export function subscribe(listener: (reason: Reason) => void): () => void {
  subscribers.add(listener);
  return () => subscribers.delete(listener);
}

export function emit(reason: Reason = 'data'): void {
  // Whoever subscribes while being told drew what is stored already; whoever a listener closed is told nothing more.
  for (const listener of Array.from(subscribers))
    try {
      if (subscribers.has(listener)) listener(reason);
    } catch (failure) {
      // One page that fails to draw must not keep the others, or the copy to the storage, from the change.
      reportError(failure);
    }
}

// ---- The disk ----

function writeNow(): void {
  writeQueued = false;
  if (letGo) return;
  if (sealed) dirty = true;
  else afterWrite(writeDisk(serialize()));
}

/** A refused change stays in memory, and the next change writes the whole database again. */
function afterWrite(result: Refusal | null): void {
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

/** Asks for a write at the end of the task: a burst of changes is written once. */
export function persistLocal(): void {
  rev++;
  if (sealed) dirty = true;
  else if (!writeQueued) {
    writeQueued = true;
    queueMicrotask(() => {
      // A write made meanwhile (by a seal, or a flush) has taken this one's place.
      if (writeQueued) writeNow();
    });
  }
}

/** Writes at once. */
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
  if (letGo) return false;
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

/** Reads the database from the disk again. What the disk has not taken yet is laid over it, not lost. */
export function reload(): void {
  if (writeQueued) writeNow();
  // Another window removes the plain copy when it seals. That must not empty this one.
  if (lsGet(DATABASE) === null) return;
  const copy = readDisk();
  replace(dirty ? mergeDb(db, copy) : copy);
}

/** Draws everything again after a page's own view state changed. */
export function touch(): void {
  rev++;
  emit();
}

/** Has pages drawn from what is stored, without what was being typed. */
export const redraw = (): void => emit('stored');

/** Puts another copy in the place of this one, whole. Writing it is the caller's choice. */
export function replace(copy: Database): void {
  db = copy;
  rev++;
  emit();
}

// ---- Changing ----

interface UpdateOptions {
  /** The change brings in what another device made, with that device's times. */
  keepTimes?: boolean;
}

/**
 * Runs a change, then saves, notifies subscribers and schedules a sync. The caller must set `updatedAt` on whatever it
 * changes, or the next merge undoes the edit. The linter therefore reserves this for the store, imports and sync:
 * features use the functions below.
 */
export function update(
  change: (db: Draft<Database>) => void,
  { keepTimes = false }: UpdateOptions = {},
): true {
  const ahead = !keepTimes && time(db.updatedAt) > Date.now();
  const before = ahead ? new Map([...stamps(db)].map(held => [held.name, valueOf(held)])) : null;
  const held = ahead ? newestOf(db) : null;
  const draft = db as Draft<Database>;
  change(draft);
  const now = Date.now();
  const high = before && held ? outrank(db, held, (name, value) => before.get(name) !== value, now) : 0;
  draft.updatedAt = Math.max(now, time(db.updatedAt), high, keepTimes ? newestIn(db) : 0);
  persistLocal();
  emit();
  schedulePush();
  return true;
}

/**
 * Puts a record into its list: new with a new id, or in the place of the one with its id. It replaces that record whole,
 * so it is for new records; a form or a sheet that changes one uses `changeRecord`.
 */
export function upsert<Name extends ListName>(
  list: Name,
  record: Omit<RecordOf<Name>, 'id'> & { id?: string },
): true {
  return update(db => {
    const copy = { ...record, id: record.id || uid(), updatedAt: Date.now() } as RecordOf<Name>;
    const records = db[list] as RecordOf<Name>[];
    const at = records.findIndex(({ id }) => id === copy.id);
    if (at < 0) records.push(copy);
    else records[at] = copy;
  });
}

export const GONE = 'That was deleted meanwhile, so the change was not saved.';

function reportGone(): false {
  reportFailure({ code: 'gone', message: GONE });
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
    update(() => {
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
  return update(() => {
    for (const record of matches) {
      change(record as Draft<RecordOf<Name>>);
      stamp(record);
    }
  });
}

/** The parts of a booking that merge by their own timestamp. */
export type PartName = 'quote' | 'invoice' | 'budget' | 'board';
type PartOf<Name extends PartName> = NonNullable<Booking[Name]>;
/** Only documents have a deletion mark. A removed budget or board would come back at the next merge. */
type Deletion<Name extends PartName> = Name extends 'quote' | 'invoice' ? null : never;

/**
 * Creates, edits or deletes a part of a booking, and timestamps the part and the booking. The callback receives the
 * stored part (undefined if there is none) and the booking, and may edit both. It returns the part to store, null to
 * delete a quote or invoice, or false if the line it was going to edit no longer exists.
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
  return changeRecord('bookings', bookingId, booking => {
    const part = change(booking[name] as Draft<PartOf<Name>> | undefined, booking);
    if (part === false) return false;
    const mark = name === 'quote' ? 'quoteGoneAt' : name === 'invoice' ? 'invoiceGoneAt' : null;
    if (part) {
      Object.assign(booking, { [name]: { ...part, updatedAt: Date.now() } });
      if (mark) delete booking[mark];
    } else if (mark) {
      delete booking[name];
      booking[mark] = Date.now();
    }
    return true;
  });
}

/** The settings that are synced with the data. Each merges as a whole. */
export type SettingName = 'profile' | 'templates' | 'billing' | 'priceList' | 'calSync';

/** Edits a synced setting and timestamps it. Always stores, because a setting can't be deleted. */
export const changeSetting = <Name extends SettingName>(
  name: Name,
  change: (setting: Draft<Database>[Name]) => void,
): true =>
  update(db => {
    change(db[name]);
    stamp(db[name]);
  });

const stamp = (target: { updatedAt?: number }): void => void (target.updatedAt = Date.now());

// ---- The lock and the linked storage ----

export const plugSync = (plugged: SyncEngine): void => void (engine = plugged);
export const syncEngine = (): SyncEngine | null => engine;

export function schedulePush(): void {
  if (sealed) pendingSync = true;
  else engine?.schedulePush();
}

/** A sync was asked for while sealed: it runs at the unseal. */
export const deferSync = (): void => void (pendingSync = true);

/**
 * Takes what another copy holds into this one.
 * @returns whether this copy then holds something that the other lacks
 */
export function takeIn(copy: Database): boolean {
  // Marks that grew too old since the app was opened would make this copy differ from every shaped one.
  const merged = mergeDb({ ...db, deleted: youngMarks(db.deleted) }, copy);
  if (!same(merged, db)) replace(merged);
  return holdsMore(merged, copy);
}

/** Takes in the plain copy on the disk: another window may have saved work there, and nothing else may hold it. */
function takeDisk(): void {
  const copy = readCopy(lsGet(DATABASE));
  if (copy && takeIn(copy)) dirty = true;
}

/** After an erase made by another window, this one takes in and writes nothing more. */
export function letGoOfCopy(): void {
  letGo = true;
  refusal = null;
  dirty = false;
  writeQueued = false;
  db = blank();
  rev++;
}
export const hasLetGo = (): boolean => letGo;

/** An erase also writes while sealed. */
export function unsealForErase(): void {
  sealed = false;
  dirty = false;
}

/**
 * Sealed, nothing plain is written: changes stay in memory and wait. Unsealed, the disk's copy is merged and what waited
 * is written before this returns, so that a `reload` right after reads it.
 * @param fresh at a start, whose memory is blank and whose caller reads the disk right after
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
  else if (was && !letGo) takeDisk();
  if (dirty) flush();
  if (pendingSync) {
    pendingSync = false;
    void engine?.sync({ quiet: true });
  }
  if (was && !fresh) unsealed.emit();
}

db = readDisk();
