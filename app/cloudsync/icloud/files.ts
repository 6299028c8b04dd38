/**
 * Text files stored as CloudKit records. A record holds about 1 MB, so a longer text is split: the main record has the
 * first piece, the number of pieces (`parts`) and a generation id (`gen`) that names the records of the other pieces.
 */
import { UnreadCopy } from '../adapter';
import { asText } from '../signin/http';
import { ckLookup, deleteRecords, replaceRecord, type RecordFields } from './records';

/** The most UTF-8 bytes of text in one record. */
export const CK_PART = 700_000;

interface CloudKitFile {
  text: string;
  /** The `recordChangeTag` of the main record, which every write of the file changes. */
  version: string;
}

/** Returns null if the file doesn't exist. */
export async function ckGet(fileName: string): Promise<CloudKitFile | null> {
  const name = ckName(fileName);
  const main = await ckLookup(name);
  if (!main) return null;
  let text = asText(main.text);
  for (const pieceName of piecesOf(name, main)) {
    const piece = await ckLookup(pieceName, ['text']);
    if (!piece) throw new Error('Part of the iCloud copy is missing. Tap Sync now to try again');
    text += asText(piece.text);
  }
  return { text, version: asText(main.recordChangeTag) };
}

/** Returns the file's version without its text, or null if the file doesn't exist. */
export async function ckVersion(fileName: string): Promise<string | null> {
  const main = await ckLookup(ckName(fileName), ['gen']);
  return main && asText(main.recordChangeTag);
}

/**
 * Writes new pieces under new names and the main record last, so an interrupted write leaves the old file whole.
 * @param version replaces only this version; null only creates the file. Throws `UnreadCopy` otherwise.
 * @returns the new version
 */
export async function ckPut(fileName: string, text: string, version?: string | null): Promise<string> {
  const name = ckName(fileName);
  const [first, ...rest] = splitBytes(text, CK_PART);
  const gen = rest.length ? Date.now().toString(36) + Math.random().toString(36).slice(2, 7) : '';
  const old = await ckLookup(name, ['parts', 'gen']);
  // The main record's write checks this too, but only after all pieces have been uploaded.
  if (version !== undefined && version !== (old && asText(old.recordChangeTag))) throw new UnreadCopy();
  for (const [index, piece] of rest.entries())
    await replaceRecord(pieceName(name, gen, index + 1), { text: piece });
  const main = { text: first, parts: rest.length + 1, gen };
  let unused = old && old.gen !== gen ? piecesOf(name, old) : [];
  try {
    return await replaceRecord(name, main, version);
  } catch (error) {
    // After any other failure the main record may have been saved all the same.
    unused = error instanceof UnreadCopy ? piecesOf(name, main) : [];
    throw error;
  } finally {
    // Leftover pieces do no harm: they only take up space until the zone is erased.
    if (unused.length) await deleteRecords(unused).catch(() => {});
  }
}

/** Splits a text into pieces of at most `max` UTF-8 bytes (4 or more), never inside a character. */
export function splitBytes(text: string, max: number): string[] {
  const encoder = new TextEncoder();
  const buffer = new Uint8Array(max);
  const pieces: string[] = [];
  let start = 0;
  do {
    // `encodeInto` stops before the first character that doesn't fit.
    const { read } = encoder.encodeInto(text.slice(start), buffer);
    pieces.push(text.slice(start, start + read));
    start += read;
  } while (start < text.length);
  return pieces;
}

/** This replaces "~" too, so a file's name can't collide with a piece's. */
const ckName = (fileName: string): string => fileName.replace(/[^\w.-]/g, '_');

const pieceName = (name: string, gen: string, index: number): string => `${name}~${gen}~${index}`;

/** The record names of a file's pieces after the first. */
const piecesOf = (name: string, main: RecordFields): string[] =>
  Array.from({ length: (Number(main.parts) || 1) - 1 }, (_, index) =>
    pieceName(name, asText(main.gen), index + 1),
  );
