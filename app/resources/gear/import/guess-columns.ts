/** Proposes a target for every column: from its heading where that is known, otherwise from its cells. */
import { headingKind, type HeadingKind } from './headings';
import type { Layout } from './layout';
import { fromData, profile, type Profile } from './profile';
import { NAME_TARGETS, type Target } from './targets';

interface Column {
  stats: Profile;
  kind: HeadingKind | undefined;
  rank: number;
  target: Target;
}

const SAMPLE_ROWS = 300;

/** The best-ranked column of each of these kinds gets the target of the same name. */
const DIRECT_KINDS = [
  'make',
  'model',
  'category',
  'serial',
  'qty',
  'location',
  'purchased',
  'warranty',
  'serviceEvery',
  'firmware',
  'lastService',
] as const;

/** Returns one target per column. Only `notes` is given to more than one. */
export function guessColumns({ head, body, width }: Pick<Layout, 'head' | 'body' | 'width'>): Target[] {
  const sample = body.slice(0, SAMPLE_ROWS);
  const all = Array.from({ length: width }, (_, index): Column => {
    const heading = headingKind(head?.[index]);
    return { stats: profile(sample, index), kind: heading?.kind, rank: heading?.rank ?? 0, target: '' };
  });
  const filled = all.filter(({ stats }) => stats.n > 0);
  const headed = (kind: HeadingKind): Column[] =>
    filled.filter(column => column.kind === kind).sort((a, b) => a.rank - b.rank);
  const unknown = (): Column[] => filled.filter(({ kind, target }) => !kind && !target);
  const taken = (target: Target): boolean => all.some(column => column.target === target);
  const give = (column: Column | undefined, target: Target): void => {
    if (column && (target === 'notes' || !taken(target))) column.target = target;
  };

  const [name, ...descriptions] = withoutItemNumbers(headed('name'));
  give(name, 'name');
  for (const column of descriptions) if (column.rank > 0) give(column, 'notes');
  for (const kind of DIRECT_KINDS) give(headed(kind)[0], kind);
  for (const column of headed('notes')) give(column, 'notes');

  // Of two equally good money columns, the larger one is probably the price times the quantity.
  const [unitValue] = headed('value').sort((a, b) => a.rank - b.rank || a.stats.sum - b.stats.sum);
  if (unitValue) give(unitValue, 'value');
  else give(headed('total')[0], 'total');

  for (const column of headed('folder')) give(column, column.stats.cats >= 0.5 ? 'category' : 'location');
  for (const column of unknown()) {
    const guess = fromData(column.stats);
    if (guess !== 'value' || !taken('total')) give(column, guess);
  }
  if (!NAME_TARGETS.some(taken)) give(likeliestName(filled), 'name');
  for (const column of unknown()) if (isProse(column.stats)) give(column, 'notes');
  return all.map(({ target }) => target);
}

/** Schedules often number their lines under "Item" and put the real name under "Description". */
function withoutItemNumbers(candidates: Column[]): Column[] {
  const named = candidates.filter(
    ({ stats }) => !(stats.counting || (stats.numeric >= 0.8 && stats.words < 0.2)),
  );
  return named.some(({ stats }) => stats.words >= 0.5) ? named : candidates;
}

/** Names are words that rarely repeat and are rarely left out. */
function likeliestName(columns: Column[]): Column | undefined {
  const score = ({ stats }: Column): number =>
    Math.round(stats.unique * stats.n) * Math.min(stats.length, 40);
  return columns
    .filter(({ kind = 'name', target, stats }) => !target && kind === 'name' && stats.words >= 0.6)
    .sort((a, b) => score(b) - score(a))[0];
}

const isProse = ({ words, length, numeric }: Profile): boolean =>
  words >= 0.6 && length >= 40 && numeric === 0;
