/**
 * Resolves a job type's checklist lines and a booking's progress. A booking stores only its ticks and custom lines, so
 * editing a job type's checklist affects every booking of that type.
 */
import { shortHash } from '../../core/base/text';
import { db, revision } from '../../core/store/database';
import type { Booking, ExtraCheck } from '../../core/store/model';
import { isObject } from '../../core/base/value';
import { BASE, EXTRA, type ChecklistAction } from './default-lines';
import { baseType, type JobType } from './job-types';
import { recordByStage, slugStatus, STAGES, type Stage } from './stages';

/** A line of a job type's checklist. */
interface ChecklistLine {
  text: string;
  action?: ChecklistAction;
}

interface NamedLine extends ChecklistLine {
  /** The key of the line's tick in `booking.checks`. */
  id: string;
  /** The id without a hash suffix. Two lines can share it. */
  plain: string;
}

/** A line of a booking's checklist. */
export interface ChecklistItem extends ChecklistLine {
  id: string;
  done: boolean;
  /** Set on a line that the user added to this booking only. */
  custom?: true;
}

export interface Progress {
  done: number;
  total: number;
}

// ---- The lines of a job type ----

const defaultsOf = (type: string | null | undefined, stage: Stage): ChecklistLine[] => {
  const base = baseType(type);
  const extra = Object.hasOwn(EXTRA, base) ? EXTRA[base as JobType]?.[stage] : undefined;
  return [
    ...BASE[stage].map(([text, action]) => ({ text, action })),
    ...(extra ?? []).map(text => ({ text })),
  ];
};

/** Returns the user's customised checklists for a job type, by stage. */
export function ownLists(type: string | null | undefined): Record<string, string[]> | undefined {
  const key = type || 'other';
  const lists = Object.hasOwn(db.templates, key) ? db.templates[key] : undefined;
  return isObject(lists) ? (lists as Record<string, string[]>) : undefined;
}

function resolve(type: string | null | undefined, stage: Stage): ChecklistLine[] {
  const defaults = defaultsOf(type, stage);
  const own = ownLists(type)?.[stage];
  if (!Array.isArray(own)) return defaults;
  return own
    .filter(text => typeof text === 'string')
    .map(text => ({ text, action: defaults.find(line => line.text === text)?.action }));
}

/** Returns a job type's lines by stage, using the user's customised lists where they exist. */
export const templateFor = (type: string | null | undefined): Record<Stage, ChecklistLine[]> =>
  recordByStage(stage => resolve(type, stage));

// ---- Line ids ----

export const itemId = (stage: string, text: string): string =>
  `${slugStatus(stage)}:${text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')}`;

/** Returns a line's id, with a hash suffix if its slug is empty (non-Latin text, an emoji) or already taken. */
function idOf(plain: string, text: string, given: Set<string>): string {
  const id = plain.endsWith(':') || given.has(plain) ? `${plain}~${shortHash(text)}` : plain;
  given.add(id);
  return id;
}

function nameLines(stage: Stage, lines: ChecklistLine[]): NamedLine[] {
  const given = new Set<string>();
  return lines.map(line => {
    const plain = itemId(stage, line.text);
    return { ...line, plain, id: idOf(plain, line.text, given) };
  });
}

type Named = Record<Stage, NamedLine[]>;
/** Caches each job type's lines until the store changes, because the pipeline looks them up for every booking. */
const known = new Map<string, Named>();
let knownAt = -1;

/** The lines of a job type with their ids, stage by stage. */
export function linesOf(type: string | null | undefined): Named {
  if (knownAt !== revision()) {
    known.clear();
    knownAt = revision();
  }
  const key = type || 'other';
  let lines = known.get(key);
  if (!lines) {
    const template = templateFor(key);
    lines = recordByStage(stage => nameLines(stage, template[stage]));
    known.set(key, lines);
  }
  return lines;
}

// ---- A booking's items ----

const isTicked = (booking: Booking, id: string): boolean =>
  !!booking.checks && Object.hasOwn(booking.checks, id) && !!booking.checks[id];

/**
 * In older data, lines with the same slug shared one tick. It counts for all of them until `ownTicks` migrates the
 * booking.
 */
export const hasCarriedTick = (booking: Booking, { id, plain }: NamedLine): boolean =>
  id !== plain && !booking.ticksOwn && !Object.hasOwn(booking.checks ?? {}, id) && isTicked(booking, plain);

const isDone = (booking: Booking, line: NamedLine): boolean =>
  isTicked(booking, line.id) || hasCarriedTick(booking, line);

const ownLines = ({ extraChecks }: Booking, stage: Stage): ExtraCheck[] =>
  extraChecks?.length ? extraChecks.filter(extra => extra.stage === stage) : [];

/** Returns a booking's checklist for one stage: the job type's lines, then its custom lines. */
export const itemsFor = (booking: Booking, stage: Stage): ChecklistItem[] => [
  ...linesOf(booking.type)[stage].map(line => ({
    id: line.id,
    text: line.text,
    action: line.action,
    done: isDone(booking, line),
  })),
  ...ownLines(booking, stage).map(({ id, text }) => ({
    id,
    text,
    custom: true as const,
    done: isTicked(booking, id),
  })),
];

/** Counts a stage's done and total lines. It avoids `itemsFor` for speed: the pipeline calls it for every booking. */
export function progress(booking: Booking, stage: Stage): Progress {
  const lines = linesOf(booking.type)[stage];
  const own = ownLines(booking, stage);
  let done = 0;
  for (const line of lines) if (isDone(booking, line)) done++;
  for (const { id } of own) if (isTicked(booking, id)) done++;
  return { done, total: lines.length + own.length };
}

/** Counts the ticked lines and all lines in the checklists of every stage. */
export function wholeProgress(booking: Booking): Progress {
  const whole = { done: 0, total: 0 };
  for (const stage of STAGES) {
    const { done, total } = progress(booking, stage);
    whole.done += done;
    whole.total += total;
  }
  return whole;
}

export function allComplete(booking: Booking): boolean {
  const { done, total } = wholeProgress(booking);
  return booking.status !== 'Cancelled' && total > 0 && done === total;
}
