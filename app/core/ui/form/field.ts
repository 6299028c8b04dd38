/** How a form is described, and what each kind of field gives the form. */
import type { Child } from '../../base/element';

export interface CheckOption {
  value: string;
  label: string;
  hint?: string;
  /** The heading it is filed under. */
  group?: string;
  /** Units owned: above 1 the option gets a quantity. */
  qtyMax?: number;
  /** Ticking this option ticks these too: field key to option values. */
  adds?: Record<string, readonly string[]>;
  /** Ticking this option raises these items of the `gear` field to at least so many. */
  addsQty?: Record<string, number>;
}

interface Column {
  key: string;
  label: string;
  type?: string;
  step?: number | 'any';
  /** Shows the label above a text input. Dates, times and numbers always show theirs. */
  captioned?: boolean;
  /** The number can be negative. The decimal keypad of iPhones has no minus key, so the full keyboard is used. */
  signed?: boolean;
}

interface BaseField<Key extends string> {
  /** The value's name in the record. */
  key: Key;
  label: string;
  hint?: Child;
  required?: boolean;
  /** Spans both columns on a desk. */
  wide?: boolean;
  /** Keeps to one of two columns on a phone too. For short pairs, such as a start and a finish. */
  half?: boolean;
}

/** The options of each kind of field. */
interface Kinds {
  line: {
    type?: 'text' | 'tel' | 'email' | 'url' | 'date' | 'time';
    placeholder?: string;
    /** Suggestions offered while typing. */
    list?: string[];
  };
  number: { type: 'number'; placeholder?: string; list?: string[]; step?: number | 'any'; min?: number };
  textarea: { type: 'textarea'; placeholder?: string; rows?: number };
  select: {
    type: 'select';
    options: readonly (string | readonly [value: string, label: string])[];
    /** The label for a stored value that is no longer among the options. */
    missing?: string;
  };
  checks: {
    type: 'checks';
    checks: CheckOption[];
    /** Shown when there is nothing to pick. */
    empty?: string;
    /** The record's key for the quantities of ticked items. */
    qtyKey?: string;
  };
  rows: { type: 'rows'; columns: Column[] };
  matrix: { type: 'matrix'; items: readonly (readonly [key: string, label: string])[] };
  place: { type: 'place' };
  role: { type: 'role'; placeholder?: string };
}

/** A union by `type`. `Field<keyof Policy>` also rejects keys that the record doesn't have. */
export type Field<Key extends string = string, Kind extends keyof Kinds = keyof Kinds> = BaseField<Key> &
  Kinds[Kind];

/** What to know of a field, or of one thing to tick, before it is saved. By field key ("venueId"), or "field key:value". */
export type Notes = ReadonlyMap<string, string>;

export type Box = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;
export type Values = Record<string, unknown>;

/** What fields of one form share: a kit ticks its equipment. */
export interface FormState {
  /** Tick boxes by field key and option value. */
  boxes: Map<string, Map<string, HTMLInputElement>>;
  /** What raises a quantity to at least a number, likewise. */
  steppers: Map<string, Map<string, (atLeast: number) => void>>;
  /** Where notes on a field or an option go, by the same keys as the notes. */
  noted: Map<string, HTMLElement>;
  form: HTMLFormElement;
}

export interface Control {
  el: HTMLElement;
  /** What a one-line box offers as the person types. */
  suggestions?: Child;
  /** Spans both columns, and is a group of controls under its label. */
  wide?: boolean;
  /** The field's value, or values, as they stand. */
  read: () => Values;
  /** A box that can't be saved as it is. */
  refused?: () => { box: Box; message: string } | null;
  /** Runs once a save went through. */
  saved?: () => void;
}

export type MakeControl<Kind extends keyof Kinds> = (
  field: Field<string, Kind>,
  id: string,
  values: Values,
  state: FormState,
) => Control;

export const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';
