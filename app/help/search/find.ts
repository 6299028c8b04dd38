/** The search index, which is kept in memory for one revision of the database, and for one day. */
import { todayISO } from '../../core/base/dates';
import { compare } from '../../core/base/text';
import { revision } from '../../core/store/database';
import { bookingEntries } from './booking-entries';
import { GROUPS, type SearchEntry, type GroupId } from './entry';
import { listEntries } from './list-entries';
import { matchEntries, termsOf, type SearchResult, type SearchTerm } from './match';
import { ownEntries } from './own-entries';

export interface SearchIndex {
  /** The revision of the database that it was built from. */
  rev: number;
  /** The day from which it measured how near each entry is. */
  day: string;
  entries: SearchEntry[];
  /** The groups that have entries, in the order of their chips. */
  groups: GroupId[];
}

let kept: SearchIndex | null = null;

/** Runs a step of the build. What it fails on is left out of the index. */
function attempt(step: () => void): void {
  try {
    step();
  } catch (failure) {
    console.error(failure);
  }
}

export function buildIndex(): SearchIndex {
  const entries: SearchEntry[] = [];
  const add = (make: () => SearchEntry | null): void =>
    attempt(() => {
      const made = make();
      if (made) entries.push(made);
    });
  for (const makeEntries of [bookingEntries, listEntries, ownEntries]) attempt(() => makeEntries(add));
  sortTitles(entries);
  const groups = new Set(entries.map(({ group }) => group));
  kept = {
    rev: revision(),
    day: todayISO(),
    entries,
    groups: GROUPS.map(({ id }) => id).filter(id => groups.has(id)),
  };
  return kept;
}

/** Comparing titles in the user's language is slow, so it is done once and not for every search. */
function sortTitles(entries: readonly SearchEntry[]): void {
  let place = 0;
  let last: SearchEntry | undefined;
  for (const entry of [...entries].sort((a, b) => compare(a.title, b.title))) {
    if (last && compare(last.title, entry.title)) place++;
    entry.place = place;
    last = entry;
  }
}

export const fresh = (): SearchIndex =>
  kept?.rev === revision() && kept.day === todayISO() ? kept : buildIndex();

/** Forgets the index, which holds copies of the user's texts. */
export const forgetIndex = (): void => void (kept = null);

/** Returns every match, best first. */
export function find(query: string): { terms: SearchTerm[]; results: SearchResult[] } {
  const { entries } = fresh();
  const terms = termsOf(query);
  return { terms, results: matchEntries(entries, terms) };
}
