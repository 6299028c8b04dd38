/**
 * Readers turn an untrusted stored value into one of the expected type. A reader returns the value itself if it is valid,
 * a replacement if it can be converted, and undefined otherwise. `fields.ts` says which field uses which reader.
 *
 * Repairs are saved and synced, so they must never destroy content, and must give the same result on every device.
 */
import { shortHash } from '../base/text';
import { isObject } from '../base/value';
import { canon } from './compare';

type Loose = Record<string, unknown>;
export type Reader = (value: unknown) => unknown;

const isScalar = (value: unknown): value is string | number =>
  typeof value === 'string' || typeof value === 'number';

const code = (value: unknown): string | undefined => (isScalar(value) ? String(value) : undefined);

/** Also accepts a flat list or object, such as an address in parts, and joins its values. */
const joinedBy =
  (separator: string): Reader =>
  value => {
    if (typeof value !== 'object' || !value) return code(value);
    const parts = Object.values(value).filter(part => part != null && part !== '');
    return parts.length && parts.every(isScalar) ? parts.join(separator) : undefined;
  };

const KINDS = {
  /** A string that the app interprets: an id, a date, a time, a status or a link. */
  code,
  /** One line of free text. */
  text: joinedBy(', '),
  /** Free text of several lines. */
  longText: joinedBy('\n'),
  amount: value => (isScalar(value) ? value : undefined),
  /** Null means that it was cleared. */
  timestamp: value => (typeof value === 'number' || value === null ? value : undefined),
  ids: value => mapList(value, entry => (typeof entry === 'string' ? entry : undefined)),
  object: value => (isObject(value) ? value : undefined),
} satisfies Record<string, Reader>;

/** The fields of an object by kind. `nested` holds the readers of fields that have a shape of their own. */
type Shape<T> = { [Kind in keyof typeof KINDS]?: (keyof T)[] } & {
  nested?: { [Key in keyof T]?: Reader };
};

/**
 * Reads an object. Fields that the shape doesn't name are left alone, because a newer version may have written them.
 * Content that a reader rejects is moved to the object's `unreadable` list.
 */
export function objectOf<T>({ nested = {}, ...kinds }: Shape<T>): Reader {
  const readers = new Map(Object.entries(nested) as [string, Reader][]);
  for (const [kind, keys] of Object.entries(kinds) as [keyof typeof KINDS, string[]][])
    for (const key of keys) readers.set(key, KINDS[kind]);
  return value => {
    if (!isObject(value)) return undefined;
    let object = value;
    for (const field in value) {
      const reader = readers.get(field);
      if (!reader || value[field] === undefined) continue;
      const read = reader(value[field]);
      if (read !== value[field]) object = repaired(object, field, read, rejected(value[field], read));
    }
    return object;
  };
}

/** Reads a list of objects. */
export function listOf<T>(shape: Shape<T>): Reader {
  const reader = objectOf(shape);
  return value => mapList(value, reader);
}

/** Reads a list of lines that are looked up by id. A line without an id gets one, derived from its content. */
export function linesOf<T>(shape: Shape<T>): Reader {
  const reader = objectOf(shape);
  return value =>
    mapList(value, (entry, index) => {
      const line = reader(entry) as Loose | undefined;
      return !line || line.id ? line : { ...line, id: `line-${index}-${shortHash(canon(line))}` };
    });
}

/** Returns a copy with one field replaced (removed for undefined), and any `lost` content kept under `unreadable`. */
export function repaired<T extends object>(object: T, field: string, value: unknown, lost: unknown): T {
  const copy: Loose = { ...object, [field]: value };
  if (value === undefined) delete copy[field];
  if (hasContent(lost)) copy.unreadable = [copy.unreadable ?? [], { field, value: lost }].flat();
  return copy as T;
}

/** Reads each entry and drops the rejected ones. Returns the same list if nothing changed. */
export function mapList(
  value: unknown,
  read: (entry: unknown, index: number) => unknown,
): unknown[] | undefined {
  if (!Array.isArray(value)) return undefined;
  const entries = value.map(read);
  return entries.every((entry, index) => entry !== undefined && entry === value[index])
    ? value
    : entries.filter(entry => entry !== undefined);
}

/** Returns the part of `value` that is missing from `read`. Lists only drop entries that have the wrong type. */
function rejected(value: unknown, read: unknown): unknown {
  if (read === undefined) return value;
  if (!Array.isArray(value) || !Array.isArray(read)) return undefined;
  return value.filter(
    entry => hasContent(entry) && (Array.isArray(entry) || typeof entry !== typeof read[0]),
  );
}

const hasContent = (value: unknown): boolean =>
  value != null && value !== '' && (typeof value !== 'object' || Object.keys(value).length > 0);
