import { canInflate, inflate } from '../core/base/inflate';

/** The number of uncompressed bytes that may still be read, shared by all entries of one archive. */
interface Budget {
  left: number;
}

interface ZipOptions {
  /** The file type to name in error messages, such as ".docx" or "Excel". */
  kind?: string;
  /** The maximum uncompressed size of the entry in bytes, or 0 for no limit. */
  max?: number;
  budget?: Budget;
  /** Ignore case in entry names, and read a backslash as a slash. Some exporters write such names, and Excel opens them. */
  looseNames?: boolean;
}

/** `big` means that the uncompressed entry exceeds the limit, and `missing` that the archive has no such entry. */
type ZipErrorCode = 'big' | 'missing';

export class ZipError extends Error {
  readonly code?: ZipErrorCode;

  constructor(message: string, code?: ZipErrorCode) {
    super(message);
    this.name = 'ZipError';
    if (code) this.code = code;
  }
}

export const tooBig = (kind: string): ZipError =>
  new ZipError(`This ${kind} file holds too much to open`, 'big');

const END_RECORD = 0x06054b50;
const END_RECORD_SIZE = 22;
const LONGEST_COMMENT = 0xffff;
const DIRECTORY_HEADER = 0x02014b50;
const DIRECTORY_HEADER_SIZE = 46;
const LOCAL_HEADER_SIZE = 30;
const ZIP64_EXTRA_ID = 1;
const IN_EXTRA = 0xffffffff;
const STORED = 0;
const DEFLATED = 8;

/** Returns one entry of a ZIP archive, decoded as UTF-8. */
export async function zipEntry(
  bytes: Uint8Array,
  wanted: string,
  { kind = '.docx', max = 0, budget, looseNames = false }: ZipOptions = {},
): Promise<string> {
  if (budget && budget.left <= 0) throw tooBig(kind);
  const limit = Math.min(max || Infinity, budget?.left ?? Infinity);

  const { method, data } = findEntry(bytes, wanted, kind, looseNames);
  if (method === STORED) {
    if (data.length > limit) throw tooBig(kind);
    if (budget) budget.left -= data.length;
    return new TextDecoder().decode(data);
  }
  if (method !== DEFLATED) throw new ZipError(`Unsupported ${kind} compression`);
  if (!canInflate()) throw new ZipError(`This browser cannot read ${kind} files. Paste the text instead.`);

  const unpacked = await inflate(data, limit).catch(() => {
    // The browser's own message ("invalid bit length repeat") means nothing to the user.
    throw new ZipError(`Damaged ${kind} file`);
  });
  if (budget) budget.left -= unpacked.size;
  if (!unpacked.bytes) throw tooBig(kind);
  return new TextDecoder().decode(unpacked.bytes);
}

interface Entry {
  method: number;
  data: Uint8Array;
}

/** Looks the name up in the central directory. If two entries have the same name, the first wins. */
function findEntry(bytes: Uint8Array, wanted: string, kind: string, looseNames: boolean): Entry {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const end = findEndRecord(view);
  if (end < 0) throw new ZipError(`Not a ${kind} file`);

  const fold = looseNames ? foldNameByte : (byte = 0) => byte;
  const name = new TextEncoder().encode(wanted).map(fold);
  const entries = view.getUint16(end + 10, true);
  let at = view.getUint32(end + 16, true);
  for (let entry = 0; entry < entries; entry++) {
    if (at + DIRECTORY_HEADER_SIZE > bytes.length || view.getUint32(at, true) !== DIRECTORY_HEADER)
      throw new ZipError(`Damaged ${kind} file`);
    const start = at + DIRECTORY_HEADER_SIZE;
    const nameLength = view.getUint16(at + 28, true);
    if (nameLength === name.length && name.every((byte, i) => byte === fold(bytes[start + i]))) {
      const found = entryOf(bytes, view, at);
      if (!found) throw new ZipError(`Damaged ${kind} file`);
      return found;
    }
    at = start + nameLength + view.getUint16(at + 30, true) + view.getUint16(at + 32, true);
  }
  throw new ZipError('No document text found in this file', 'missing');
}

const BACKSLASH = 0x5c;
const SLASH = 0x2f;

function foldNameByte(byte = 0): number {
  if (byte === BACKSLASH) return SLASH;
  return byte >= 0x41 && byte <= 0x5a ? byte + 0x20 : byte; // A–Z to lower case
}

/** Returns the entry that a central directory header points to, or undefined if it lies beyond the end of the file. */
function entryOf(bytes: Uint8Array, view: DataView, header: number): Entry | undefined {
  const extra = header + DIRECTORY_HEADER_SIZE + view.getUint16(header + 28, true);
  const long = zip64Values(view, extra, Math.min(extra + view.getUint16(header + 30, true), bytes.length));
  const [, packed = 0, at = 0] = [24, 20, 42].map(field => {
    const number = view.getUint32(header + field, true);
    return number === IN_EXTRA ? (long.shift() ?? number) : number;
  });
  if (at + LOCAL_HEADER_SIZE > bytes.length) return undefined;
  const data = at + LOCAL_HEADER_SIZE + view.getUint16(at + 26, true) + view.getUint16(at + 28, true);
  return { method: view.getUint16(header + 10, true), data: bytes.subarray(data, data + packed) };
}

/**
 * Reads the 64-bit values of a ZIP64 extra field: uncompressed size, compressed size and offset, each present only if
 * the header defers to it. Only huge archives need ZIP64, but some Java libraries use it for every workbook.
 */
function zip64Values(view: DataView, start: number, end: number): number[] {
  const numbers: number[] = [];
  for (let at = start; at + 4 <= end; at += 4 + view.getUint16(at + 2, true)) {
    if (view.getUint16(at, true) !== ZIP64_EXTRA_ID) continue;
    const last = Math.min(end, at + 4 + view.getUint16(at + 2, true)) - 8;
    for (let number = at + 4; number <= last; number += 8)
      numbers.push(Number(view.getBigUint64(number, true)));
  }
  return numbers;
}

/** Returns the offset of the end-of-central-directory record, or -1. It searches backwards, as a comment may follow. */
function findEndRecord(view: DataView): number {
  const last = view.byteLength - END_RECORD_SIZE;
  for (let at = last; at >= Math.max(0, last - LONGEST_COMMENT); at--)
    if (view.getUint32(at, true) === END_RECORD) return at;
  return -1;
}
