/** Finds the lines of a typed list that only tell something about the item above them, such as "fan is loud". */
import { share, type Line } from './list-line-facts';
import { isRemark as isRemarkOn } from './talk';

/** Accessories are mostly named in one or two words. */
const FEWEST_WORDS = 3;

export function findRemarks(lines: Line[]): Set<Line> {
  const remarks = new Set(
    lines.filter((line, index) => line.row.remark || (index > 1 && isRemarkOn(line.text))),
  );
  const below = linesBelowItems(lines.filter(line => !remarks.has(line)));
  const words = below.reduce((sum, line) => sum + wordsOf(line), 0);
  if (words >= FEWEST_WORDS * below.length && share(below, isRemark) >= 0.8)
    for (const line of below) if (isRemark(line)) remarks.add(line);
  return remarks;
}

/** Returns the lines that are indented below a product, or alone have a bullet. */
function linesBelowItems(lines: Line[]): Line[] {
  let item: Line | undefined;
  // Headings can have marks of their own, but then the list begins with one.
  const first = lines[0]?.mark;
  const isMarkedBelow = ({ mark }: Line): boolean => !!mark && mark !== first;
  return lines.filter(line => {
    if (item && (line.indent > item.indent || isMarkedBelow(line))) return true;
    item = line.product && !line.marked ? line : undefined;
    return false;
  });
}

const isRemark = (line: Line): boolean => !line.product && !line.marked && wordsOf(line) > 1;

const wordsOf = ({ row }: Line): number => (row.cells[0] ?? '').split(' ').length;
