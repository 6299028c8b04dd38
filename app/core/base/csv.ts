/** One cell of a spreadsheet's text. Every cell is quoted. */

type Value = string | number | null | undefined;

/** For numbers and dates the app made itself. */
export const csvCell = (value: Value): string => `"${String(value ?? '').replaceAll('"', '""')}"`;

/** For words that anyone may have written: a spreadsheet would run a text that begins like a formula. */
export function csvText(value: Value): string {
  const text = String(value ?? '');
  return csvCell(/^[=+\-@\t\r]/.test(text) ? `'${text}` : text);
}

/** Joins rows of finished cells. The byte-order mark tells a spreadsheet that the file is UTF-8. */
export const csvFile = (rows: string[][]): string => `\uFEFF${rows.map(row => row.join(',')).join('\r\n')}`;
