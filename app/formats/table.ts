/** The one form that every list from outside is read into, whatever program or person it came from. */
export interface Table {
  name: string;
  kind: 'xlsx' | 'text';
  sheets: Sheet[];
}

export interface Sheet {
  name: string;
  /** Rows with something in them, in the order of the file. */
  rows: Row[];
  /** Rows past the limit were left unread. */
  truncated: boolean;
  /** Of text: whether it was read as a list with an item on each line. */
  list?: boolean;
  /** Of a workbook: whether the sheet is hidden there. */
  hidden?: boolean;
}

export interface Row {
  /** The row's place in its source, counted from 1 with the empty rows; 0 for a heading row that the reader made. */
  n: number;
  /** Plain text, from the first column on. Rows may differ in length. */
  cells: string[];
  /** The places of cells that a workbook keeps as numbers, where there are any: their text needs no interpreting. */
  nums?: number[];
  /** Some cell was longer than the limit and lost its end. */
  cut?: true;
  /** A line of a list that heads the lines below it. */
  heading?: true;
  /** The heading row that the list reader puts in front. */
  made?: true;
}

export const LIMITS = {
  /** Bytes of a chosen file, and characters of pasted text. */
  fileBytes: 20_000_000,
  /** Bytes that one part of a workbook may unpack into. */
  unpacked: 60_000_000,
  /** Bytes that all parts of a workbook may unpack into together. */
  workbook: 80_000_000,
  /** Rows of a sheet, cells of a row, and characters of a cell. */
  rows: 10_000,
  cols: 60,
  cell: 2_000,
};

type ReadFailureCode = 'empty' | 'big' | 'xls' | 'kind' | 'binary' | 'damaged' | 'abandoned';

/** Its message is the finished sentence to show. */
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

/** What every refusal says after its reason, and the way out that fits most of them. */
export const NOT_READ = 'Nothing was read from it.';
export const SAVE_AS =
  'Open it in Excel, Numbers or Google Sheets, save it as Excel (.xlsx) or CSV, and choose that file.';

export interface ReadOptions {
  /** Answers true once nobody waits for the result any more; the reading then ends at its next turn. */
  abandoned?: () => boolean;
}
