/** How a form is described, and what each kind of field gives the form. */
import type { Child } from '../../base/element';

export type FieldType =
  | 'text'
  | 'tel'
  | 'email'
  | 'url'
  | 'number'
  | 'date'
  | 'time'
  | 'textarea'
  | 'select'
  | 'checks'
  | 'rows'
  | 'matrix'
  | 'place'
  | 'role';

export interface CheckOption {
  value: string;
  label: string;
  hint?: string;
  /** The heading it is filed under. */
  group?: string;
  /** Units owned: above 1 the option gets a quantity. */
  qtyMax?: number;
  /** Ticking this option ticks these too: field key to option values. */
  adds?: Record<string, string[]>;
  /** Ticking this option raises these items of the `gear` field to at least so many. */
  addsQty?: Record<string, number>;
}

interface Column {
  key: string;
  label: string;
  type?: string;
  step?: number | 'any';
}

/** `Field<keyof Policy>` lets no key through that the record doesn't have. */
export interface Field<Key extends string = string> {
  /** The value's name in the record. */
  key: Key;
  label: string;
  type?: FieldType;
  /** For a drop-down: values, or [value, label]. */
  options?: (string | [value: string, label: string])[];
  /** For tick boxes. */
  checks?: CheckOption[];
  required?: boolean;
  /** Takes the whole width, where others stand two in a row. */
  wide?: boolean;
  placeholder?: string;
  /** Suggestions under a one-line box. */
  list?: string[];
  /** Lines of a text area. */
  rows?: number;
  columns?: Column[];
  /** What tick boxes say when there is nothing to pick. */
  empty?: string;
  hint?: Child;
  /** The label of a stored value that a drop-down offers no more. */
  missing?: string;
  /** Where the quantities of ticked items go. */
  qtyKey?: string;
  step?: number | 'any';
  min?: number;
  /** For a matrix: [key, label]. */
  items?: (readonly [key: string, label: string])[];
}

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

export type MakeControl = (field: Field, id: string, values: Values, state: FormState) => Control;

export const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';
