/** The import's sentences that are put together from counts. */
import { fmtDate } from '../../../core/base/dates';
import { count } from '../../../core/base/text';
import { inMoney } from '../../../core/store/queries';
import type { UndoResult } from './apply';
import type { BuildResult } from './build-items';
import type { ImportOutcome } from './carry';
import type { IncomingItem } from './incoming';
import type { Action } from './plan';

/** A pasted list has lines, and a table has rows. */
export type RowWord = 'row' | 'line';

/**
 * The falsy members let callers write `count && text`: a count of 0 or a missing field stays in
 * the list as a falsy entry, which `joined` then drops.
 */
type Part = string | number | false | undefined;

/** How many entries of each kind the sheet lists, so that thousands of rows still render at once. */
export const SHOWN = { items: 8, duplicates: 30, problems: 100, headings: 8, categories: 12 };

export const formatNumber = (amount: number): string => amount.toLocaleString();

/**
 * The ellipsis counts towards `max`. With `max` 30, a text of 31 characters keeps its first 29 and
 * gains "…", while one of exactly 30 is returned unchanged.
 */
export const shortenedText = (text: string, max: number): string =>
  text.length > max ? `${text.slice(0, max - 1)}…` : text;

/** "A" to "Z", then "AA", as in a spreadsheet. */
export const columnLetters = (index: number): string =>
  (index >= 26 ? columnLetters(Math.floor(index / 26) - 1) : '') + String.fromCharCode(65 + (index % 26));

/**
 * Never returns an empty list, so the caller has something to show even for an item that has
 * nothing besides a name.
 */
export function itemFacts(item: IncomingItem): string[] {
  // Each entry is falsy when its field is empty, and the `flatMap` at the end removes those. The
  // `+` binds tighter than `&&`, so " each" can't appear without a value; it is added from a
  // quantity of 2 because the value is for one unit.
  const facts = [
    item.category,
    item.serial && `S/N ${item.serial}`,
    item.value && inMoney(item.value) + (Number(item.qty) > 1 ? ' each' : ''),
    item.location && `📍 ${item.location}`,
    item.purchased && `bought ${fmtDate(item.purchased)}`,
    item.warranty && `warranty until ${fmtDate(item.warranty)}`,
    item.serviceEvery && `service every ${item.serviceEvery} months`,
    item.lastService && `last service ${fmtDate(item.lastService)}`,
    item.firmware && `firmware ${item.firmware}`,
  ].flatMap(fact => fact || []);
  return facts.length ? facts : ['No other details'];
}

/**
 * Lists the categories that were changed and those left as typed. Either half disappears when its
 * list is empty, and with both empty the result is an empty string.
 */
export function categoriesSentence({ categories, kept }: BuildResult): string {
  // With 14 renamed categories, the first 12 are spelled out and the text ends in " and 2 more".
  const renamed = firstOf(
    categories,
    SHOWN.categories,
    ({ from, to }) => `“${shortenedText(from, 30)}” becomes ${to}`,
  );
  const asTyped = firstOf(kept, SHOWN.categories, category => shortenedText(category, 30));
  return joined([renamed && `${renamed}.`, asTyped && `Kept as typed: ${asTyped}.`], ' ');
}

/**
 * Accounts for rows that did not become items. `left` supplies the counts and `passed` the row
 * numbers and texts quoted in brackets.
 */
export function passedOverSentence({ left, passed }: BuildResult, rowWord: RowWord): string {
  // Headings and sections are reported as one number, so 2 headings and 3 sections read as 5
  // headings.
  const headings = left.headings + left.sections;
  const named = firstOf(
    passed,
    SHOWN.headings,
    ({ n, text }) => `${rowWord} ${n} “${shortenedText(text, 30)}”`,
  );
  const parts = joined([
    left.totals && count(left.totals, `total ${rowWord}`),
    headings && count(headings, 'heading') + (named && ` (${named})`),
    left.blank && `${count(left.blank, rowWord)} with nothing Zarn keeps`,
  ]);
  // When nothing was passed over, `parts` is an empty string and is returned as it is, without the
  // words around it.
  return parts && `Not items, so passed over: ${parts}.`;
}

/**
 * The added count is shown even at 0, so the sentence always has a start: 0 added, 3 updated and 0
 * skipped gives "Adds 0, updates 3."
 */
export const countsSentence = ({ add, update, skip }: Record<Action, number>): string =>
  `${joined([`Adds ${formatNumber(add)}`, update && `updates ${formatNumber(update)}`, skip && `skips ${formatNumber(skip)}`])}.`;

/**
 * The label has three forms: additions alone, both, or updates alone. With neither, the first form
 * is used and its count is 0.
 */
export function addButtonLabel({ add, update }: Record<Action, number>): string {
  if (!update) return `Add ${count(add, 'item')} to my Equipment`;
  return add
    ? `Add ${formatNumber(add)} and update ${formatNumber(update)}`
    : `Update ${count(update, 'item')}`;
}

export const outcomeSummary = ({ added, updated, skipped }: ImportOutcome): string =>
  joined([
    added.length && `${formatNumber(added.length)} added`,
    updated.length && `${formatNumber(updated.length)} updated`,
    skipped && `${formatNumber(skipped)} skipped`,
  ]) || 'Nothing changed';

/**
 * Combines what was taken back with what had to stay. Items in `kept` are mentioned even when
 * nothing else could be undone.
 */
export function undoneSentence({ removed, restored, kept }: UndoResult): string {
  const done = joined([
    removed && `${count(removed, 'item')} removed`,
    restored && `${formatNumber(restored)} put back as ${restored === 1 ? 'it was' : 'they were'}`,
  ]);
  const stays =
    kept &&
    `${count(kept, 'item')} changed or used since ${kept === 1 ? 'stays as it is' : 'stay as they are'}`;
  // `stays` is 0 when no item was kept, and `joined` then drops it together with the ". "
  // separator. With `restored` 1 and the other counts 0, the result is "Import undone: 1 put back
  // as it was".
  if (done) return joined([`Import undone: ${done}`, stays], '. ');
  return stays ? `Nothing was undone: ${stays}` : 'There was nothing left to undo';
}

/**
 * Drops empty strings, 0, false and undefined before joining, so separators never double up. A 0
 * that must be visible has to be put into a string first, as `countsSentence` does for additions.
 */
const joined = (parts: Part[], separator = ', '): string => parts.filter(Boolean).join(separator);

/** "a, b, c and 4 more". */
const firstOf = <T>(all: T[], max: number, describe: (entry: T) => string): string =>
  all.slice(0, max).map(describe).join(', ') +
  (all.length > max ? ` and ${formatNumber(all.length - max)} more` : '');
