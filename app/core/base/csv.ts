/** CSV output. Every cell is quoted. */

type Value = string | number | null | undefined;

/** Quotes a value that the app produced, such as a number or a date. Use `csvText` for user input. */
export const csvCell = (value: Value): string => `"${String(value ?? '').replaceAll('"', '""')}"`;

/** Quotes user input, and escapes text that a spreadsheet would run as a formula. */
export function csvText(value: Value): string {
  const text = String(value ?? '');
  return csvCell(/^[=+\-@\t\r]/.test(text) ? `'${text}` : text);
}

/** Joins rows of finished cells. The byte-order mark tells a spreadsheet that the file is UTF-8. */
export const csvFile = (rows: string[][]): string => `\uFEFF${rows.map(row => row.join(',')).join('\r\n')}`;
