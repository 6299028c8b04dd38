/** Builds the incoming items of a whole list, with a report of everything that was skipped, changed or doubted. */
import { groupBy } from '../../../core/base/text';
import type { Draft } from '../../../core/store/model';
import { keepCategory, mapCategory, standardCategory } from './category-words';
import { columnReader } from './columns';
import { groupMeaning, NO_MEANING } from './group-meaning';
import { CAPS, serialKey, type IncomingItem } from './incoming';
import type { Layout } from './layout';
import { namesMaker } from './product-words';
import { readItem } from './read-item';
import { rowClassifier, type SkipReason, type LoneWordChoice } from './row-kinds';
import { MONEY_TARGETS, type Target } from './targets';

/** A remark about row `n` of the source. */
export interface RowNote {
  n: number;
  text: string;
}

export interface BuildResult {
  items: IncomingItem[];
  /** The source row of each item. */
  at: number[];
  problems: RowNote[];
  /** How many rows were not items, by reason. */
  left: Record<SkipReason, number>;
  /** The titles and headings that were skipped. `to` is the category that a group heading gave the rows below. */
  passed: (RowNote & { to: string })[];
  /** The rows that hold only a word for a kind of kit, and how many of them were taken for group headings. */
  lone: { rows: number; headings: number; example: string };
  /** Typed categories that were renamed to one of the app's. */
  categories: { from: string; to: string; count: number }[];
  /** Typed categories that were kept as they are. */
  kept: string[];
  /** The list's most frequent money sign, or ''. */
  currency: string;
}

interface BuildOptions {
  /** The categories that the user already has. Their spelling wins. */
  own?: string[];
  lone?: LoneWordChoice;
}

const MAX_PROBLEMS = 2000;
const MAX_PASSED = 200;
/** A sign in a column's heading counts as much as this many cells. */
const HEADING_VOTES = 3;

export function buildItems(layout: Layout, targets: Target[], options: BuildOptions = {}): BuildResult {
  const columns = columnReader(layout, targets);
  const classify = rowClassifier(layout, columns, options.lone ?? 'auto');
  const filing = categoryFiling(options.own ?? [], columns.register);
  const signs = signCounter();
  for (const column of MONEY_TARGETS.flatMap(target => columns.of(target)).sort((a, b) => a - b))
    signs.count(layout.head?.[column] ?? '', HEADING_VOTES);

  const items: Draft<IncomingItem>[] = [];
  const at: number[] = [];
  const problems: RowNote[] = [];
  const left = { blank: 0, totals: 0, headings: layout.titles, sections: 0, unnamed: 0 };
  const passed = layout.above.map(title => ({ ...title, to: '' }));
  const lone = { rows: 0, headings: 0, example: '' };
  // The first group's name can stand above a table without headings, where it looks like a title.
  const firstGroup = columns.of('category').length ? '' : (layout.above.at(-1)?.text ?? '');
  let above = standardCategory(firstGroup) ? groupMeaning(firstGroup) : NO_MEANING;

  for (const row of layout.body) {
    const { n } = row;
    const problem = (text: string): void => {
      if (problems.length < MAX_PROBLEMS) problems.push({ n, text });
    };
    const { kind, text = '', group, loneWord } = classify(row);
    if (loneWord) {
      lone.rows++;
      lone.example ||= loneWord.slice(0, 40);
      if (kind !== 'item') lone.headings++;
    }
    if (kind === 'remark') {
      const last = items.at(-1);
      if (last) last.notes = [last.notes, text].filter(Boolean).join('\n').slice(0, CAPS.notes);
      continue;
    }
    if (kind !== 'item') {
      left[kind]++;
      above = group ?? above;
      if (kind === 'unnamed') problem('no name, so it is left out');
      if (text && passed.length < MAX_PASSED)
        passed.push({ n, text: text.slice(0, 80), to: group?.category ?? '' });
      continue;
    }
    const item = readItem(row, text, columns, { problem, money: signs.count });
    const category = filing.file(columns.text(row, 'category')) || above.category;
    if (category) item.category = category;
    if (above.place && !item.location) item.location = above.place;
    if (above.make && !columns.text(row, 'make') && !namesMaker(item.name))
      item.name = `${above.make} ${item.name}`.slice(0, CAPS.name);
    items.push(item);
    at.push(n);
  }

  return {
    items,
    at,
    problems: [...problems, ...duplicateSerials(items, at)].sort((a, b) => a.n - b.n),
    left,
    passed,
    lone,
    ...filing.report(),
    currency: signs.mostFrequent(),
  };
}

/** Files typed categories, and remembers which were renamed and which were kept. */
function categoryFiling(own: string[], register: boolean) {
  const ownByKey = groupBy(own, category => category.toLowerCase());
  const renamed = new Map<string, BuildResult['categories'][number]>();
  const kept = new Map<string, string>();
  return {
    file(typed: string): string {
      const key = typed.toLowerCase();
      const { to, how } = (register ? keepCategory : mapCategory)(typed, ownByKey.get(key));
      if (how === 'typed') kept.set(key, to);
      if (how === 'zarn' && to.toLowerCase() !== key) {
        const { from = typed, count = 0 } = renamed.get(key) ?? {};
        renamed.set(key, { from, to, count: count + 1 });
      }
      return to;
    },
    report: () => ({ categories: [...renamed.values()], kept: [...kept.values()] }),
  };
}

function signCounter() {
  const votes = new Map<string, number>();
  return {
    count: (text: string, weight = 1): void => {
      const sign = /[£$€¥₹₩₽₺₪฿]/.exec(text)?.[0];
      if (sign) votes.set(sign, (votes.get(sign) ?? 0) + weight);
    },
    mostFrequent: (): string => [...votes].sort((a, b) => b[1] - a[1])[0]?.[0] ?? '',
  };
}

function duplicateSerials(items: IncomingItem[], at: number[]): RowNote[] {
  const firstRow = new Map<string, number>();
  return at.flatMap((n, index) => {
    const serial = items[index]?.serial;
    const key = serialKey(serial);
    const first = firstRow.get(key);
    if (first !== undefined)
      return { n, text: `the serial number ${serial} is also on row ${first}: both are added` };
    if (key) firstRow.set(key, n);
    return [];
  });
}
