import { pad } from '../../core/base/dates';
import { attr, tags } from './markup';

/** The parts of a number format that change how a cell's value is read. */
export interface CellStyle {
  date: boolean;
  /** The digit count of a zero-padding format such as "000000", or 0. It keeps an asset code like 000123 intact. */
  zeros: number;
}

const BUILTIN_DATES = [
  [14, 22],
  [27, 36],
  [45, 47],
  [50, 58],
] as const;

/** Excel itself limits a format to 255 characters. */
const LONGEST_FORMAT = 1000;

/** Returns the cell styles, indexed by a cell's `s` attribute. */
export function readStyles(xml: string): CellStyle[] {
  const custom = new Map<number, CellStyle>();
  for (const { attributes } of tags(xml, 'numFmt')) {
    const code = (attr(attributes, 'formatCode') ?? '').slice(0, LONGEST_FORMAT);
    const zeros = /^0{2,40}$/.test(code) ? code.length : 0;
    custom.set(Number(attr(attributes, 'numFmtId')), { date: isDateFormat(code), zeros });
  }
  const styles: CellStyle[] = [];
  for (const { inner } of tags(xml, 'cellXfs', 10))
    for (const { attributes } of tags(inner, 'xf')) {
      const id = Number(attr(attributes, 'numFmtId')) || 0;
      const date = BUILTIN_DATES.some(([first, last]) => id >= first && id <= last);
      styles.push(custom.get(id) ?? { date, zeros: 0 });
    }
  return styles;
}

/** Whether a format shows a date or a time, judged by the letters outside its quoted, bracketed and escaped parts. */
export function isDateFormat(code: string): boolean {
  const letters = code.replace(/\\.|"[^"]*"|\[[^[\]]*\]/g, '');
  return /[dy]/i.test(letters) || (/m/i.test(letters) && !/[0#?]/.test(letters));
}

/** Converts a spreadsheet's serial day number to "YYYY-MM-DD". Returns an empty string if it is out of range. */
export function serialToISO(serial: number, date1904 = false): string {
  const day = Math.floor(serial) + (date1904 ? 1462 : 0);
  if (!(day >= 1 && day <= 2_958_465)) return '';
  const date = new Date(Date.UTC(1899, 11, 30 + day));
  return `${date.getUTCFullYear()}-${pad(date.getUTCMonth() + 1)}-${pad(date.getUTCDate())}`;
}

/** Rounds a stored number to 15 significant digits, to remove floating-point noise. Other text is unchanged. */
export function tidyNumber(stored: string): string {
  if (stored.length <= 15 && /^-?[1-9]\d*(?:\.\d*[1-9])?$/.test(stored)) return stored;
  const number = Number(stored);
  if (!Number.isFinite(number)) return stored;
  const text = String(number);
  return text.length <= 15 ? text : String(Number(number.toPrecision(15)));
}

/** Returns the 0-based column of a cell reference such as "BH7", or -1 if the reference has no letters. */
export function colIndex(reference: string): number {
  let column = 0;
  for (let i = 0; i < reference.length; i++) {
    const letter = reference.charCodeAt(i) & ~32; // Convert to upper case.
    if (letter < 65 || letter > 90) break;
    column = column * 26 + letter - 64;
  }
  return column - 1;
}
