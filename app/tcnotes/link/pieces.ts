/** Cuts long messages into pieces and joins them again, because a data channel limits the size of a message. */

/** A piece has at most this many characters, counted as UTF-16 units. */
export const LONGEST_PIECE = 48_000;

/** Far more than any script needs. The characters of unfinished messages are limited to this. */
const MAX_HELD = 50_000_000;
const MAX_PIECES = MAX_HELD / LONGEST_PIECE;

export interface MessagePiece {
  readonly t: 'c';
  /** The message's key. */
  readonly k: string;
  /** The piece's index, from 0. */
  readonly i: number;
  /** The number of pieces. */
  readonly n: number;
  readonly d: string;
}

export function splitIntoPieces(text: string): MessagePiece[] {
  const k = Math.random().toString(36).slice(2);
  const n = Math.ceil(text.length / LONGEST_PIECE);
  return Array.from({ length: n }, (_, i) => {
    const d = text.slice(i * LONGEST_PIECE, (i + 1) * LONGEST_PIECE);
    return { t: 'c', k, i, n, d };
  });
}

/** Returns a function that takes the pieces as they arrive, and returns a message's text with its last piece. */
export function pieceJoiner(): (piece: Record<string, unknown>) => string | undefined {
  const unfinished = new Map<string, Map<number, string>>();
  let held = 0;

  return ({ k, i, n, d }) => {
    const valid =
      typeof k === 'string' &&
      typeof d === 'string' &&
      d.length <= LONGEST_PIECE &&
      Number.isInteger(i) &&
      Number.isInteger(n) &&
      Number(i) >= 0 &&
      Number(i) < Number(n) &&
      Number(n) <= MAX_PIECES;
    if (!valid) return undefined;
    const pieces = unfinished.get(k) ?? new Map<number, string>();
    if (pieces.has(Number(i))) return undefined;
    held += d.length;
    if (held > MAX_HELD) {
      unfinished.clear();
      held = 0;
      return undefined;
    }
    unfinished.set(k, pieces.set(Number(i), d));
    if (pieces.size < Number(n)) return undefined;
    unfinished.delete(k);
    const text = Array.from({ length: pieces.size }, (_, index) => pieces.get(index)).join('');
    held -= text.length;
    return text;
  };
}
