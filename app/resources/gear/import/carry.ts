/** Carries a plan out on a database. The real import and the room check, which works on a copy, share this. */
import { ISO_DAY } from '../../../core/base/dates';
import { uid } from '../../../core/base/text';
import { draftOf, type Database, type Draft, type GearItem, type Kit } from '../../../core/store/model';
import { units } from '../../../core/store/queries';
import { editTime } from '../../../core/store/stamps';
import { lastService, serviceLogOf } from '../service';
import { GEAR_FIELDS, type GearFields, type IncomingItem, type IncomingKit } from './incoming';
import { effectiveAction, kitOf, type Action, type Plan } from './plan';

/** What comes with a shared link's items. A list from a file has neither. */
export interface ImportSource {
  kits?: readonly IncomingKit[];
  /** Who the list is from. */
  from?: string;
}

/** What an import did, and everything that undoing it needs. */
export interface ImportOutcome {
  added: string[];
  updated: string[];
  skipped: number;
  /** The item id for each imported row. A skipped row has the id of the owned item that it duplicates, if any. */
  ids: (string | undefined)[];
  /** The kits that were made or rewritten. */
  kits: string[];
  at: number;
  /** Each record's `updatedAt` after the import. The store may move it past `at` when another clock runs ahead. */
  times: Map<string, number>;
  /** Copies of the updated items as they were before. */
  before: GearItem[];
  kitsAdded: string[];
  kitsBefore: Kit[];
}

type Stamp = (record: Draft<GearItem | Kit>, ref: string | undefined) => void;

const NEW_ITEM: GearFields = { ...Object.fromEntries(GEAR_FIELDS.map(field => [field, ''])), qty: 1 };

export function carry(
  db: Draft<Database>,
  plan: Plan,
  { kits = [], from = '' }: ImportSource,
): ImportOutcome {
  const at = Date.now();
  const outcome: ImportOutcome = {
    added: [],
    updated: [],
    skipped: 0,
    ids: [],
    kits: [],
    at,
    times: new Map(),
    before: [],
    kitsAdded: [],
    kitsBefore: [],
  };
  const stamp: Stamp = (record, ref) => {
    record.updatedAt = editTime(record.updatedAt, at);
    // The mark lets the next list from the same sender find this record. The original of a list needs none.
    if ((ref || from) && record.id !== ref) record.shared = { ...(ref && { ref }), by: from, at };
  };
  const done = carryItems(db, plan, outcome, stamp);
  for (const kit of kits) carryKit(db, kit, done, outcome, stamp);
  return outcome;
}

/** Returns what was really done with each row. */
function carryItems(db: Draft<Database>, { rows }: Plan, outcome: ImportOutcome, stamp: Stamp): Action[] {
  const owned = new Map(db.gear.map(item => [item.id, item]));
  const updated = new Set<string>();
  const done = rows.map(({ item, match, action }) => {
    // The match may have been changed or deleted since the plan was made.
    let record = match && owned.get(match.id);
    const doing = effectiveAction(action, !!record);
    if (doing === 'skip') {
      outcome.skipped++;
      outcome.ids.push(record?.id);
      return doing;
    }
    if (doing === 'add' || !record) {
      record = { id: uid(), ...NEW_ITEM };
      db.gear.push(record);
      outcome.added.push(record.id);
    } else if (!updated.has(record.id)) {
      updated.add(record.id);
      outcome.before.push(draftOf(record));
    }
    Object.assign(record, givenFields(item));
    serviceLine(record, item.lastService);
    stamp(record, item.ref);
    outcome.ids.push(record.id);
    return doing;
  });
  outcome.updated = [...updated];
  return done;
}

function carryKit(
  db: Draft<Database>,
  incoming: IncomingKit,
  done: Action[],
  outcome: ImportOutcome,
  stamp: Stamp,
): void {
  const quantities = new Map<string, number>();
  for (const [row, qty] of incoming.items) {
    const id = outcome.ids[row];
    if (id && !quantities.has(id)) quantities.set(id, units(qty));
  }
  const name = incoming.name.trim();
  if (!name || !quantities.size) return;

  let kit = kitOf(db.kits, incoming.ref);
  // The user took none of this kit's items, so their own version of the kit stays too.
  if (kit && incoming.items.every(([row]) => (done[row] ?? 'skip') === 'skip')) return;
  if (!kit) {
    kit = { id: uid() };
    db.kits.push(kit);
    outcome.kitsAdded.push(kit.id);
  } else if (!outcome.kits.includes(kit.id)) outcome.kitsBefore.push(draftOf(kit));

  kit.name = name;
  kit.description = incoming.description || kit.description || '';
  kit.notes = incoming.notes || kit.notes || '';
  kit.gear = [...quantities.keys()];
  kit.gearQty = Object.fromEntries([...quantities].filter(([, qty]) => qty > 1));
  stamp(kit, incoming.ref);
  if (!outcome.kits.includes(kit.id)) outcome.kits.push(kit.id);
}

/** Leaves out the empty fields, so that an update never erases what the user has entered. */
const givenFields = (item: IncomingItem): GearFields =>
  Object.fromEntries(
    GEAR_FIELDS.flatMap(field => {
      const raw = item[field] ?? '';
      const value = typeof raw === 'string' ? raw.trim() : raw;
      return value === '' ? [] : [[field, field === 'qty' ? units(value) : value]];
    }),
  );

/** Adds the list's last service date to the log, unless the log already knows of a service that recent. */
function serviceLine(record: Draft<GearItem>, date = ''): void {
  if (!ISO_DAY.test(date) || date <= lastService(record)) return;
  const note = 'Last service, as an imported list gave it';
  record.log = [...serviceLogOf(record), { id: uid(), date, kind: 'service', note, cost: '' }];
}
