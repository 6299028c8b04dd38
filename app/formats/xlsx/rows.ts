/*
 * Turns the XML of one worksheet into its non-empty rows. `readWorksheetRows` walks the row tags
 * in file order and hands the content of each to a `RowReader`, which finds one cell after
 * another, places it by column and resolves its type and style through the shared workbook data.
 * Merged cells are filled last, because a value may have to be copied down to rows that come
 * later.
 */
import { LIMITS, type Row, type Sheet } from '../table';
import { fillMergedCells } from './merged-cells';
import {
  attr,
  findElement,
  innerMarkup,
  type TagStrings,
  tagStrings,
  namespacePrefix,
  tags,
  textOf,
  unxml,
} from './markup';
import { colIndex, serialToISO, type CellStyle, tidyNumber } from './values';

/** Workbook-wide data that the cells of every sheet refer to. */
interface Shared {
  /**
   * Yields an empty string for an index that does not exist.
   */
  string: (place: number) => string;
  styles: CellStyle[];
  date1904: boolean;
}

/** These are Excel's own limits. A malicious file could contain many millions of rows or cells. */
const MOST_ROWS = 1_048_576;
const MOST_CELLS = 16_384;

/** Reads the non-empty rows of a worksheet. */
export async function readWorksheetRows(
  xml: string,
  shared: Shared,
  pause: () => Promise<void>,
): Promise<Pick<Sheet, 'rows' | 'truncated'>> {
  const reader = new RowReader(xml, shared);
  const rows: Row[] = [];
  let met = 0;
  let n = 0;
  let truncated = false;
  for (const { attributes, inner } of tags(xml, 'row', Infinity)) {
    // A row without a usable number follows the one before it: after row 7 comes 8. Empty rows
    // count too.
    n = Number(attr(attributes, 'r')) || n + 1;
    if (++met % 128 === 0) await pause();
    const row = inner && reader.read(n, inner);
    // Only a further row with content marks the sheet as truncated, so exactly `LIMITS.rows` rows
    // followed by empty ones are complete.
    truncated = (!!row && rows.length === LIMITS.rows) || met > MOST_ROWS;
    if (truncated) break;
    if (row) rows.push(row);
  }
  fillMergedCells(xml, rows);
  return { rows, truncated };
}

/** Matches the most common form of a cell. This fast path is five times faster than finding each part separately. */
const USUAL =
  /<c r="([A-Z]+)\d+"(?: s="(\d+)")?(?: t="(\w+)")?(?:\/>|>(?:<f[^<>]*>(?:[^<]*<\/f>)?)?(?:<v>([^<&_]*)<\/v>)?<\/c>)/y;

interface Cell {
  reference?: string | undefined;
  style?: string | undefined;
  type?: string | undefined;
  /** The stored value, before the cell's type and style are applied. */
  raw: string;
  end: number;
}

/**
 * Serves a single worksheet, since the tag names depend on the namespace prefix found in its XML.
 */
class RowReader {
  private readonly cell: TagStrings;
  private readonly value: TagStrings;
  private readonly inline: TagStrings;

  constructor(
    xml: string,
    private readonly shared: Shared,
  ) {
    const prefix = namespacePrefix(xml, 'c');
    this.cell = tagStrings(`${prefix}c`);
    this.value = tagStrings(`${prefix}v`);
    this.inline = tagStrings(`${prefix}is`);
  }

  read(n: number, xml: string): Row | undefined {
    const row: Row = { n, cells: [] };
    let nums: number[] = [];
    let place = -1;
    let met = 0;
    for (let cell = this.next(xml, 0); cell && met < MOST_CELLS; cell = this.next(xml, cell.end)) {
      met++;
      // A cell without a reference follows the previous cell, even if that one was empty, so
      // `place` must advance before anything is skipped.
      place = cell.reference === undefined ? place + 1 : colIndex(cell.reference);
      if (place < 0 || place >= LIMITS.cols || !cell.raw) continue;
      const value = this.valueOf(cell);
      const text = (typeof value === 'string' ? value : value.number).trim();
      if (!text) continue;
      // A repeated reference overwrites the earlier cell. Its number mark must go as well, or text
      // that replaces a number would still be listed in `nums`.
      if (place < row.cells.length) nums = nums.filter(other => other !== place);
      while (row.cells.length < place) row.cells.push('');
      row.cells[place] = text.length > LIMITS.cell ? text.slice(0, LIMITS.cell) : text;
      if (text.length > LIMITS.cell) row.cut = true;
      if (typeof value !== 'string') nums.push(place);
    }
    if (nums.length) row.nums = nums;
    return row.cells.length ? row : undefined;
  }

  private next(xml: string, from: number): Cell | undefined {
    // The pattern is sticky and shared, so it matches only at this exact offset, which must be set
    // before each call.
    USUAL.lastIndex = from;
    const usual = USUAL.exec(xml);
    if (usual) {
      // The pattern admits no "&" or "_" in the value, so `raw` needs no decoding here.
      const [, reference, style, type, raw = ''] = usual;
      return { reference, style, type, raw, end: USUAL.lastIndex };
    }
    const tag = findElement(xml, this.cell, from);
    if (!tag) return undefined;
    const { attributes, inner, end } = tag;
    const type = attr(attributes, 't');
    const raw =
      type === 'inlineStr' ? textOf(innerMarkup(inner, this.inline)) : unxml(innerMarkup(inner, this.value));
    return { reference: attr(attributes, 'r'), style: attr(attributes, 's'), type, raw, end };
  }

  /** Returns a cell's text. The text of a plain number is wrapped in `{ number }`. */
  private valueOf({ type, style, raw }: Cell): string | { number: string } {
    switch (type) {
      case 's':
        return this.shared.string(Number(raw));
      case 'inlineStr':
      case 'str':
        return raw;
      case 'b':
        return raw === '1' ? 'TRUE' : 'FALSE';
      case 'e':
        return '';
      case 'd':
        return raw.slice(0, 10);
      default:
        return this.numberOf(raw.trim(), this.shared.styles[Number(style ?? 0)]);
    }
  }

  private numberOf(raw: string, style: CellStyle | undefined): string | { number: string } {
    if (!raw) return '';
    // An empty result means that the day is out of range. The value then stays a number, as 0.5
    // does under a date format.
    const date = style?.date && serialToISO(Number(raw), this.shared.date1904);
    if (date) return date;
    const number = tidyNumber(raw);
    if (style?.zeros && /^\d+$/.test(number)) return number.padStart(style.zeros, '0');
    return Number.isFinite(Number(raw)) ? { number } : number;
  }
}
