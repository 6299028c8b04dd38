import { LIMITS, type Row } from '../table';
import { attr, tags } from './markup';
import { colIndex } from './values';

/** A malicious file can list ranges that overlap, so the rows visited are limited too. */
const MOST_RANGES = 20_000;
const MOST_VISITS = LIMITS.rows * LIMITS.cols;

/** Copies the value of each merged cell to all the rows that it spans. The file stores it only in the first one. */
export function fillMergedCells(xml: string, rows: Row[]): void {
  const places = new Map(rows.map(({ n }, index) => [n, index]));
  let visits = 0;
  for (const { attributes } of tags(xml, 'mergeCell', MOST_RANGES)) {
    const [, column = '', first, last] =
      /^([A-Z]+)(\d+):[A-Z]+(\d+)$/i.exec(attr(attributes, 'ref') ?? '') ?? [];
    const place = colIndex(column);
    const top = places.get(Number(first)) ?? NaN;
    const value = rows[top]?.cells[place];
    if (!value) continue;
    const isNumber = rows[top]?.nums?.includes(place);
    for (let row = rows[top + 1], at = top + 1; row && row.n <= Number(last); row = rows[++at]) {
      if (++visits > MOST_VISITS) return;
      if (row.cells[place]) continue;
      while (row.cells.length < place) row.cells.push('');
      row.cells[place] = value;
      (row.merged ??= []).push(place);
      if (isNumber) (row.nums ??= []).push(place);
    }
  }
}
