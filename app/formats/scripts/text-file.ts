import { decode, isBinary } from '../decode';

const MAX_BYTES = 20_000_000;

interface TextFileOptions {
  /** The error message for a file over the size limit. */
  tooBig: string;
  /** The error message for a binary file, or one that matches `markup`. */
  notText: string;
  /** Matches formats that decode as text but are full of commands. Rich text by default. */
  markup?: RegExp;
}

/** Reads a plain-text file in any common encoding. Throws an error with the sentence to show. */
export async function readTextFile(
  file: Blob,
  { tooBig, notText, markup = /^\{\\rtf/ }: TextFileOptions,
): Promise<string> {
  if (file.size > MAX_BYTES) throw new Error(tooBig);
  const bytes = new Uint8Array(await file.arrayBuffer());
  const text = decode(bytes);
  if (isBinary(bytes) || markup.test(text)) throw new Error(notText);
  return text;
}
