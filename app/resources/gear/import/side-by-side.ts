/** Some sheets hold several lists beside each other, each with the same headings. This puts them below each other. */
import type { Row } from '../../../formats/table';
import { headingKind, headKey } from './headings';

/** @param at The index of the heading row. */
export function stackTables(rows: Row[], at: number): Row[] {
  const head = rows[at]?.cells.map(headKey) ?? [];
  const first = head.findIndex(heading => headingKind(heading)?.kind === 'name');
  const starts = head.flatMap((heading, column) => (first >= 0 && heading === head[first] ? column : []));
  const [, second = 0] = starts;
  const width = second - first;
  // The list may begin with a column before the name.
  const begin = first - (head.slice(0, first).every((heading, i) => heading === head[i + width]) ? first : 0);
  const blockAt = (start: number): string =>
    head
      .slice(start, start + width)
      .join('|')
      .replace(/\|+$/, '');
  const blocks = starts.map(start => start - first + begin);
  if (width < 2 || !blocks.every(start => blockAt(start) === blockAt(begin))) return rows;
  return blocks.flatMap((start, index) =>
    rows.slice(index ? at + 1 : 0).flatMap((row, place) => {
      const cells = row.cells.slice(start, start + width);
      const shifted = (columns?: number[]): number[] | undefined =>
        columns?.flatMap(column => (column >= start && column < start + width ? column - start : []));
      return cells.some(Boolean) || (!index && place <= at)
        ? { ...row, cells, nums: shifted(row.nums), merged: shifted(row.merged) }
        : [];
    }),
  );
}
