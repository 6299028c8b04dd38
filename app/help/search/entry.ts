/** The entries of the search index: one for each thing that a search can find and open. */
import { parseISO, todayISO } from '../../core/base/dates';
import { fold } from './fold';

/** The pages that results are grouped by, in the order of their chips. */
export const GROUPS = [
  { id: 'bookings', label: 'Bookings' },
  { id: 'callsheets', label: 'Call sheets' },
  { id: 'strips', label: 'Stripboard' },
  { id: 'money', label: 'Money' },
  { id: 'crew', label: 'Crew' },
  { id: 'gear', label: 'Equipment' },
  { id: 'venues', label: 'Venues' },
  { id: 'insurance', label: 'Insurance' },
  { id: 'tcnotes', label: 'TC Notes' },
  { id: 'me', label: 'Me' },
  { id: 'settings', label: 'Settings' },
] as const;
export type GroupId = (typeof GROUPS)[number]['id'];

export type EntryKind =
  | 'booking'
  | 'quote'
  | 'invoice'
  | 'callsheet'
  | 'strips'
  | 'crew'
  | 'gear'
  | 'kit'
  | 'venue'
  | 'policy'
  | 'log'
  | 'me'
  | 'template'
  | 'checklists'
  | 'pricelist'
  | 'billing';

/** A line inside a record: a log's note or script line, a checklist line, or a line of the price list. */
export interface LineSpot {
  note?: string;
  para?: string;
  type?: string;
  stage?: string;
  line?: string;
}

/** Where inside a record a text is. A string is the id of a booking's block or of a strip, or "service". */
export type RecordSpot = string | LineSpot;

interface FieldOptions {
  /** Whether the text is part of the result's title or second line anyway, and needs no excerpt. */
  shown?: boolean;
  at?: RecordSpot;
  /** A phone number, which can be found by its digits alone. */
  tel?: string;
}

export interface SearchField {
  label: string;
  text: string;
  folded: string;
  weight: number;
  shown: boolean;
  at?: RecordSpot;
  digits: string;
}

export interface SearchEntry {
  group: GroupId;
  kind: EntryKind;
  /** The record's id. A booking's documents have the booking's. */
  id: string;
  icon: string;
  title: string;
  /** The second line. */
  meta: string;
  fields: SearchField[];
  /** The folded texts of all fields, and their phone digits, to reject most entries without looking at their fields. */
  all: string;
  digits: string;
  /** The distance from today in ms, or Infinity for an entry without a date. */
  near: number;
  /** The title's place in alphabetical order. */
  place: number;
}

/** Returns null if there is no text. */
export function field(
  label: string,
  value: unknown,
  weight: number,
  { shown = false, at, tel = '' }: FieldOptions = {},
): SearchField | null {
  const text = String(value ?? '').trim();
  return text
    ? { label, text, folded: fold(text), weight, shown, at, digits: String(tel).replace(/\D/g, '') }
    : null;
}

/** Adds the entry that `make` returns, if any. A damaged record, for which it throws, costs only itself. */
export type AddEntry = (make: () => SearchEntry | null) => void;

interface About extends Pick<SearchEntry, 'group' | 'kind' | 'id' | 'icon' | 'meta'> {
  title: string | undefined;
  /** The "YYYY-MM-DD" date that says how near it is. */
  day?: string;
}

/** Returns null if no field has a text. */
export function entry(
  { day, title = '', meta, ...about }: About,
  ...given: (SearchField | null)[]
): SearchEntry | null {
  const fields = given.filter(one => one !== null);
  if (!fields.length) return null;
  const away = Math.abs(parseISO(day).getTime() - parseISO(todayISO()).getTime());
  return {
    ...about,
    title: title.trim() || 'Untitled',
    meta,
    fields,
    all: fields.map(({ folded }) => folded).join('\n'),
    digits: fields.flatMap(({ digits }) => digits || []).join(' '),
    near: Number.isNaN(away) ? Infinity : away,
    place: 0,
  };
}
