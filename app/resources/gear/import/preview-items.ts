/** Picks the items that the import sheet shows: the doubtful ones first, then others from the whole list. */
import type { BuildResult } from './build-items';
import type { IncomingItem } from './incoming';

export interface PreviewItem {
  item: IncomingItem;
  /** The source row. */
  n: number;
  /** Why the user should check this item, or ''. */
  doubt: string;
}

/** Places for items from the whole list that no doubtful one may take. */
const SPREAD = 3;
/** A value or quantity this many times the usual one may come from a wrong column. */
const FAR_ABOVE = 20;

export function previewItems({ items, at, problems }: BuildResult, most: number): PreviewItem[] {
  const reported = new Map(problems.toReversed().map(({ n, text }) => [n, text]));
  const odd = oddItems(items);
  const all = items.map((item, index): PreviewItem => {
    const n = at[index] ?? 0;
    return { item, n, doubt: reported.get(n) ?? odd.get(item) ?? '' };
  });
  const doubtful = differentFirst(all.filter(({ doubt }) => doubt));
  const others = all.filter(({ doubt }) => !doubt);
  if (all.length <= most) return [...doubtful, ...others];
  const shown = doubtful.slice(0, most - Math.min(SPREAD, others.length));
  return [...shown, ...spread(others, most - shown.length)];
}

/** Finds items that can be read without a problem, but look as if a column or a heading was misunderstood. */
function oddItems(items: IncomingItem[]): Map<IncomingItem, string> {
  const odd = new Map<IncomingItem, string>();
  const bare = items.filter(item =>
    Object.keys(item).every(field => field === 'name' || field === 'category'),
  );
  if (bare.length * 4 < items.length)
    for (const item of bare) odd.set(item, 'Nothing but a name: this may be a heading');
  for (const item of items) if (!/\p{L}/u.test(item.name)) odd.set(item, 'The name has no letters');
  for (const [field, text] of [
    ['value', 'The highest value, far above the others'],
    ['qty', 'The largest quantity, far above the others'],
  ] as const) {
    const sorted = items
      .filter(item => Number(item[field]) > 0)
      .sort((a, b) => Number(a[field]) - Number(b[field]));
    const [usual, highest] = [sorted[sorted.length >> 1], sorted.at(-1)];
    if (usual && highest && Number(highest[field]) > FAR_ABOVE * Number(usual[field])) odd.set(highest, text);
  }
  return odd;
}

/** Puts the first item of each kind of doubt first, so that a hundred equal ones don't hide the rest. */
function differentFirst(doubtful: PreviewItem[]): PreviewItem[] {
  const kinds = new Set<string>();
  const isNew = ({ doubt }: PreviewItem): boolean => {
    const kind = doubt.replace(/“[^”]*”|serial number \S+|\d+/g, '');
    return !kinds.has(kind) && !!kinds.add(kind);
  };
  const first = new Set(doubtful.filter(isNew));
  return [...first, ...doubtful.filter(item => !first.has(item))];
}

const spread = <T>(all: T[], count: number): T[] =>
  Array.from(
    { length: count },
    (_, place) => all[Math.round((place * (all.length - 1)) / Math.max(1, count - 1))]!,
  );
