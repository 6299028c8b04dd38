/** Statistics of a column's cells, from which its meaning is guessed when its heading doesn't tell. */
import type { Row } from '../../../formats/table';
import { standardCategory } from './category-words';
import { isNothing } from './cell-text';
import { parseDate } from './read-dates';
import { hasCurrency, numberStyle, readNumber } from './read-numbers';
import type { Target } from './targets';

/** Unless stated otherwise, each figure is a share (0 to 1) of the `n` cells that hold a value. */
export interface Profile {
  n: number;
  numeric: number;
  money: number;
  dates: number;
  serials: number;
  /** Cells that name one of the app's categories. */
  cats: number;
  words: number;
  unique: number;
  /** Mean length in characters. */
  length: number;
  /** Share of the numbers that are whole. */
  wholeNumbers: number;
  /** Share of the numbers that could be a quantity. */
  small: number;
  median: number;
  sum: number;
  /** The cells are running numbers: 7, 8, 9. */
  counting: boolean;
  /** Every number could be a year. */
  years: boolean;
}

const SERIAL_LIKE = /^(?=.{0,29}\d)[a-z\d][\w\-/.#]{3,29}$/i;
const DATE_LIKE = [
  /^\d{4}[-/.]\d{1,2}[-/.]\d{1,2}/,
  /^\d{1,2}[-/.]\d{1,2}[-/.]\d{2,4}$/,
  /^\d{1,2}[\s-][a-z]{3,9}[\s-]\d{2,4}$/i,
  /^[a-z]{3,9}\.?\s+\d{1,2},?\s+\d{4}$/i,
];

export function profile(rows: Row[], column: number): Profile {
  const cells = rows
    .map(row => ({ text: (row.cells[column] ?? '').trim(), plain: isNumberCell(row, column) }))
    .filter(({ text }) => !isNothing(text));
  const texts = cells.map(({ text }) => text);
  const style = numberStyle(cells.filter(({ plain }) => !plain).map(({ text }) => text));
  const read = cells.map(({ text, plain }) => Number(readNumber(text, plain, style)));
  const numbers = read.filter(Number.isFinite).sort((a, b) => a - b);
  const n = texts.length;
  return {
    n,
    numeric: share(read, Number.isFinite),
    money: share(texts, hasCurrency),
    dates: share(texts, text => isDateLike(text) && !!parseDate(text)),
    serials: share(texts, text => SERIAL_LIKE.test(text) && !isDateLike(text) && !/^\d{1,5}$/.test(text)),
    cats: share(texts, text => !!standardCategory(text)),
    words: share(texts, text => /[a-z]{2}/i.test(text)),
    unique: n && new Set(texts.map(text => text.toLowerCase())).size / n,
    length: n && sum(texts.map(text => text.length)) / n,
    wholeNumbers: share(numbers, Number.isInteger),
    small: share(numbers, number => isWholeIn(number, 0, 500)),
    median: numbers[numbers.length >> 1] ?? 0,
    sum: sum(numbers),
    counting: n >= 3 && share(read.slice(1), (number, i) => number - 1 === read[i]) >= 0.8,
    years: share(numbers, number => isWholeIn(number, 1970, 2040)) === 1,
  };
}

/** Guesses a column's target from its cells alone. */
export function fromData(stats: Profile): Target {
  if (stats.dates >= 0.7) return 'purchased';
  if (stats.numeric >= 0.8) return fromNumbers(stats);
  if (stats.cats >= 0.6) return 'category';
  return stats.serials >= 0.6 && stats.unique >= 0.8 ? 'serial' : '';
}

export const isNumberCell = (row: Row, column: number): boolean => !!row.nums?.includes(column);

function fromNumbers({ counting, years, money, wholeNumbers, unique, median, small }: Profile): Target {
  if (counting || years) return '';
  if (money === 0 && wholeNumbers === 1 && unique >= 0.9 && median >= 100_000) return 'serial';
  if (money >= 0.3 || wholeNumbers < 0.7 || median > 50) return 'value';
  return small >= 0.9 ? 'qty' : '';
}

const isDateLike = (text: string): boolean => DATE_LIKE.some(shape => shape.test(text));

const isWholeIn = (number: number, min: number, max: number): boolean =>
  Number.isInteger(number) && number >= min && number <= max;

const share = <T>(values: T[], test: (value: T, index: number) => boolean): number =>
  values.length && values.filter(test).length / values.length;

const sum = (numbers: number[]): number => numbers.reduce((total, number) => total + number, 0);
