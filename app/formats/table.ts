/** The common result of reading a workbook, a CSV file or pasted text. */
export interface Table {
  name: string;
  kind: 'xlsx' | 'text';
  sheets: Sheet[];
}

export interface Sheet {
  name: string;
  /** The non-empty rows, in file order. */
  rows: Row[];
  /** True if rows beyond `LIMITS.rows` were skipped. */
  truncated: boolean;
  /** True if the source was text that was parsed as a list with one item per line. */
  list?: boolean;
  /** True if the sheet is hidden in its workbook. */
  hidden?: boolean;
}

export interface Row {
  /** The 1-based row number in the source, counting empty rows. It is 0 for a generated header row. */
  n: number;
  /** The cells as plain text, starting at the first column. Rows may differ in length. */
  cells: string[];
  /** The indexes of the cells that the workbook stores as numbers. Their text is locale-independent. */
  nums?: number[];
  /** The indexes of the cells whose value comes from a merged cell that starts in a row above. */
  merged?: number[];
  /** True if a cell was truncated to `LIMITS.cell`. */
  cut?: true;
  /** True for a heading line in a list, such as "Lenses:". */
  heading?: true;
  /** True for a line of a list that only tells something about the item above it. */
  remark?: true;
  /** How far a line of a list is indented, in characters. A tab counts as four. Absent for 0. */
  indent?: number;
  /**
   * The bullet or frame of a line of a list, such as "-" or "## ". All numbers give the same mark, as do all ticks.
   * Absent if there is none.
   */
  mark?: string;
  /** True for the header row that `listLines` generates. */
  made?: true;
}

/** The number of cells in the longest row. */
export const widthOf = (rows: Row[]): number =>
  rows.reduce((most, { cells }) => Math.max(most, cells.length), 0);

/** How much of a table file is read. */
export const LIMITS = {
  /** The maximum size of a file in bytes, and of pasted text in characters. */
  fileBytes: 20_000_000,
  /** The maximum uncompressed size of one workbook part, in bytes. */
  unpacked: 60_000_000,
  /** The maximum uncompressed size of all workbook parts together, in bytes. */
  workbook: 80_000_000,
  /** The maximum number of rows per sheet, cells per row and characters per cell. */
  rows: 10_000,
  cols: 60,
  cell: 2_000,
};

type ReadFailureCode = 'empty' | 'big' | 'xls' | 'kind' | 'binary' | 'damaged' | 'abandoned';

/** An error whose message can be shown to the user as it is. */
export class ReadFailure extends Error {
  constructor(
    readonly code: ReadFailureCode,
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options);
    this.name = 'ReadFailure';
  }
}

/** Shared parts of the error messages. `NOT_READ` follows the reason for a failure, and `SAVE_AS` is common advice. */
export const NOT_READ = 'Nothing was read from it.';
export const SAVE_AS =
  'Open it in Excel, Numbers or Google Sheets, save it as Excel (.xlsx) or CSV, and choose that file.';

export interface ReadOptions {
  /** Polled during reading. Once it returns true, reading fails with the code "abandoned". */
  abandoned?: () => boolean;
}
