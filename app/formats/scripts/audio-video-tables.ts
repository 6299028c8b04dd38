/**
 * Recognises Word tables with a video column and an audio column, a common layout for corporate and documentary
 * scripts. The audio column is spoken, the video column holds stage directions, and other columns are skipped.
 */
type Role = 'audio' | 'video' | 'skip';

export interface Cell {
  table: Table;
  row: number;
  column: number;
  /** The start of the cell's text, normalised for matching against column headings. */
  label: string;
  outer?: Cell;
  role?: Role | 'none';
}

interface Table {
  rows: number;
  /** The number of columns that the current row has used so far. */
  cells: number;
  /** The first-row cell of each column. */
  header: Cell[];
  /** The role of each column. It is set when the table closes, and only if it has a video and an audio column. */
  columns?: Role[];
  outer?: Table;
}

const AUDIO =
  /^(?:audio|sound|v\.? ?o|voice ?-?over|narration|dialogue|script|words|copy|spoken|presenter|speech)(?![a-z\d_])/i;
const VIDEO = /^(?:video|visuals?|vision|pictures?|images?|shots?|on ?screen|graphics|b-?roll)(?![a-z\d_])/i;
/** This many characters of a cell are enough to recognise a heading. */
const LABEL_LENGTH = 60;
/** Word itself allows at most 63 columns. */
const MOST_COLUMNS = 100;

/** Notes the position and heading of every table cell while the document is parsed. `roleOf` then tells their roles. */
export class AudioVideoTables {
  /** The innermost cell being read. */
  cell?: Cell;
  private table?: Table;

  open(part: 'tbl' | 'tr' | 'tc'): void {
    if (part === 'tbl') this.table = { rows: 0, cells: 0, header: [], outer: this.table };
    const { table } = this;
    if (part === 'tr' && table) {
      table.rows++;
      table.cells = 0;
    }
    if (part === 'tc' && table) {
      this.cell = { table, row: table.rows, column: table.cells++, label: '', outer: this.cell };
      if (table.rows === 1 && table.cells <= MOST_COLUMNS) table.header.push(this.cell);
    }
  }

  close(part: 'tbl' | 'tr' | 'tc'): void {
    if (part === 'tbl' && this.table) {
      this.table.columns = columnsOf(this.table);
      this.table = this.table.outer;
    }
    if (part === 'tc' && this.cell) {
      const { label, outer } = this.cell;
      this.cell = outer;
      this.text(label);
    }
  }

  /** Records that the current cell spans `columns` columns, which shifts the following cells to the right. */
  merged(columns: number): void {
    const { table, cell } = this;
    if (!table || !cell) return;
    for (let more = 1; more < columns && table.cells < MOST_COLUMNS; more++) {
      table.cells++;
      if (table.rows === 1) table.header.push(cell);
    }
  }

  /** Appends text to the current cell's label. The caller passes a space at the end of each paragraph. */
  text(text: string): void {
    if (this.cell && this.cell.label.length < LABEL_LENGTH)
      this.cell.label = (this.cell.label + text)
        .replace(/[^\p{L}\p{N}/.-]+/gu, ' ')
        .trimStart()
        .slice(0, LABEL_LENGTH);
  }
}

/**
 * Returns a cell's role. Call it after the whole document is parsed. A cell in a nested table inherits the outer cell's
 * role, unless the nested table has its own video and audio columns.
 */
export function roleOf(cell: Cell): Role | 'none' {
  const { columns } = cell.table;
  if (columns) return cell.row === 1 ? 'skip' : (columns[cell.column] ?? 'skip');
  return (cell.role ??= cell.outer ? roleOf(cell.outer) : 'none');
}

function columnsOf({ rows, header }: Table): Role[] | undefined {
  const columns = header.map(({ label }): Role =>
    AUDIO.test(label) ? 'audio' : VIDEO.test(label) ? 'video' : 'skip',
  );
  return rows > 1 && columns.includes('audio') && columns.includes('video') ? columns : undefined;
}
