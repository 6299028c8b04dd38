/** Compares and merges the orders of a list's entries, which are told apart by their keys. */

/** Returns the entries that were moved: the fewest that explain the new order. Added and removed ones don't count. */
export function movedKeys(before: readonly string[], after: readonly string[]): string[] {
  const places = new Map(before.map((key, at) => [key, at]));
  const common = after.filter(key => places.has(key));
  const placeOf = (key: string): number => places.get(key) ?? 0;
  if (common.every((key, at) => !at || placeOf(common[at - 1] ?? '') < placeOf(key))) return [];

  // The others are the longest run of entries that are still in their old order. `ends` holds the last entry of the best
  // run of each length, and `previous` the one before each entry in its run.
  const ends: string[] = [];
  const previous = new Map<string, string | undefined>();
  for (const key of common) {
    let [low, high] = [0, ends.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (placeOf(ends[middle] ?? '') < placeOf(key)) low = middle + 1;
      else high = middle;
    }
    previous.set(key, ends[low - 1]);
    ends[low] = key;
  }
  const stayed = new Set<string>();
  for (let key = ends.at(-1); key !== undefined; key = previous.get(key)) stayed.add(key);
  return common.filter(key => !stayed.has(key));
}

export interface Order {
  keys: readonly string[];
  /** Returns when an entry was added or last moved. */
  movedAt: (key: string) => number;
}

/**
 * Repeats the moves of both versions on one list, from the first to the last. Each puts an entry behind the one that it
 * follows in the version in which it was moved.
 */
export function mergeOrders(here: Order, there: Order): string[] {
  if (here.keys.join('\n') === there.keys.join('\n')) return [...here.keys];
  const [ours, theirs] = [new Set(here.keys), new Set(there.keys)];
  const movesOf = (own: Order, isOwn: (key: string) => boolean) =>
    own.keys.flatMap((key, at) => (isOwn(key) ? [{ key, at, keys: own.keys, time: own.movedAt(key) }] : []));
  const isTheirs = (key: string): boolean =>
    theirs.has(key) && (!ours.has(key) || there.movedAt(key) > here.movedAt(key));
  const moves = [...movesOf(here, key => !isTheirs(key)), ...movesOf(there, isTheirs)];
  moves.sort((a, b) => a.time - b.time);

  /** Maps each entry to the one that follows it, and undefined to the first one. */
  const next = new Map<string | undefined, string | undefined>([[undefined, undefined]]);
  for (const { key, at, keys } of moves) {
    let before = at - 1;
    while (before >= 0 && !next.has(keys[before])) before--;
    next.set(key, next.get(keys[before]));
    next.set(keys[before], key);
  }
  const merged: string[] = [];
  for (let key = next.get(undefined); key !== undefined; key = next.get(key)) merged.push(key);
  return merged;
}
