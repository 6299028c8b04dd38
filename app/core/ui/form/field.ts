/** The types that describe a form's fields and controls. */
import type { Child } from '../../base/element';

export interface CheckOption {
  value: string;
  label: string;
  hint?: string;
  /** The heading under which the option is listed. */
  group?: string;
  /** The number of units owned. Above 1, the option gets a quantity stepper. */
  qtyMax?: number;
  /** Other options to tick together with this one, by field key. */
  adds?: Record<string, readonly string[]>;
  /** Minimum quantities to set in the `gear` field when this option is ticked, by item id. */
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
  /** The record's property that the field edits. */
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
    empty?: Child;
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

/** Warnings to show beside fields or options. The key is a field key ("venueId") or "field key:value". */
export type FieldNotes = ReadonlyMap<string, string>;

export type InputBox = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;
export type Values = Record<string, unknown>;

/** State shared by the fields of one form, so that ticking a kit can tick its equipment. */
export interface FormState {
  /** The checkboxes, by field key and option value. */
  boxes: Map<string, Map<string, HTMLInputElement>>;
  /** Functions that raise a quantity to a minimum, by field key and option value. */
  steppers: Map<string, Map<string, (atLeast: number) => void>>;
  /** The elements that display notes, by the same keys as `FieldNotes`. */
  noted: Map<string, HTMLElement>;
  form: HTMLFormElement;
}

export interface Control {
  el: HTMLElement;
  /** The suggestions that a single-line input offers while the user types. */
  suggestions?: Child;
  /** Spans both columns, and is a group of controls under its label. */
  wide?: boolean;
  /** Returns the field's current value or values. */
  read: () => Values;
  /** Returns the input that blocks saving, with the message to show, or null. */
  refused?: () => { box: InputBox; message: string } | null;
  /** Runs after a successful save. */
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
