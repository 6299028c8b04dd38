/** Finds the lines of a typed list that only tell something about the item above them, such as "fan is loud". */
import { shareOfLines, type LineFacts } from './list-line-facts';
import { startsLikeRemark as isRemarkOn } from './talk';

/** Accessories are mostly named in one or two words. */
const FEWEST_WORDS = 3;

export function findRemarks(lines: LineFacts[]): Set<LineFacts> {
  const remarks = new Set(
    lines.filter((line, index) => line.row.remark || (index > 1 && isRemarkOn(line.text))),
  );
  const below = linesBelowItems(lines.filter(line => !remarks.has(line)));
  const words = below.reduce((sum, line) => sum + wordsOf(line), 0);
  if (words >= FEWEST_WORDS * below.length && shareOfLines(below, isRemark) >= 0.8)
    for (const line of below) if (isRemark(line)) remarks.add(line);
  return remarks;
}

/** Returns the lines that are indented below a product, or alone have a bullet. */
function linesBelowItems(lines: LineFacts[]): LineFacts[] {
  let item: LineFacts | undefined;
  // Headings can have marks of their own, but then the list begins with one.
  const first = lines[0]?.mark;
  const isMarkedBelow = (line: LineFacts): boolean =>
    !!line.mark && line.mark !== first && !item?.mark && !line.afterGap;
  return lines.filter(line => {
    if (item && (line.indent > item.indent || isMarkedBelow(line))) return true;
    item = line.product && !line.marked ? line : undefined;
    return false;
  });
}

const isRemark = (line: LineFacts): boolean => !line.product && !line.marked && wordsOf(line) > 1;

const wordsOf = ({ row }: LineFacts): number => (row.cells[0] ?? '').split(' ').length;
