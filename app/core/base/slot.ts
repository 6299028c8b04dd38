/**
 * Lets higher folders add to what a lower one shows. The lower folder declares a slot and renders its entries; higher
 * folders add entries from their `plug.ts`. The host never imports the folders that extend it.
 *
 * Where core needs a single function of a higher folder, such as the sync engine's, it has a `plug…` function instead.
 */

interface Slot<Entry> {
  /**
   * Adds an entry and returns a function that removes it.
   * @param order the entry's position, lowest first. Leave gaps (10, 20, 30), so that others can go in between.
   */
  add(order: number, entry: Entry): () => void;
  entries(): Entry[];
}

/** A slot whose entries are fetched on first use. The host awaits `load` before it reads `entries`. */
interface LazySlot<Entry> {
  add(order: number, load: () => Promise<Entry>): void;
  /** Fetches the entries that are still missing. Rejects if one fails; the next call tries that one again. */
  load(): Promise<void>;
  /** The entries loaded so far, in order. */
  entries(): Entry[];
}

export function slot<Entry>(): Slot<Entry> {
  let items: { order: number; entry: Entry }[] = [];
  return {
    add(order, entry) {
      const item = { order, entry };
      items = [...items, item].sort((a, b) => a.order - b.order);
      return () => void (items = items.filter(other => other !== item));
    },
    entries: () => items.map(({ entry }) => entry),
  };
}

export function lazySlot<Entry>(): LazySlot<Entry> {
  const items = slot<{ load: () => Promise<Entry>; loaded: Entry[] }>();
  return {
    add: (order, load) => void items.add(order, { load, loaded: [] }),
    async load() {
      const missing = items.entries().filter(({ loaded }) => !loaded.length);
      await Promise.all(missing.map(async item => (item.loaded = [await item.load()])));
    },
    entries: () => items.entries().flatMap(({ loaded }) => loaded),
  };
}
