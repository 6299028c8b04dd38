/**
 * Scripts laid out as a table with a picture column and a sound column, common for corporate and documentary work.
 * What the sound column holds is spoken, what the picture column holds is staging, and the other columns are neither.
 */
type Role = 'audio' | 'video' | 'skip';

export interface Cell {
  table: Table;
  row: number;
  column: number;
  /** How its text begins, tidied. */
  label: string;
  outer?: Cell;
  role?: Role | 'none';
}

interface Table {
  rows: number;
  /** Columns that the cells of the row being read take up. */
  cells: number;
  /** The heading over each column. */
  header: Cell[];
  /** Once it has been read to its end, and only where it is such a script. */
  columns?: Role[];
  outer?: Table;
}

const AUDIO =
  /^(?:audio|sound|v\.? ?o|voice ?-?over|narration|dialogue|script|words|copy|spoken|presenter|speech)(?![a-z\d_])/i;
const VIDEO = /^(?:video|visuals?|vision|pictures?|images?|shots?|on ?screen|graphics|b-?roll)(?![a-z\d_])/i;
/** More than enough to recognise a heading, however much the cell holds. */
const LABEL_LENGTH = 60;
/** Word has room for 63. */
const MOST_COLUMNS = 100;

export class SpokenTables {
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

  /** The cell being read is merged from this many: what follows in its row stands further to the right. */
  merged(columns: number): void {
    const { table, cell } = this;
    if (!table || !cell) return;
    for (let more = 1; more < columns && table.cells < MOST_COLUMNS; more++) {
      table.cells++;
      if (table.rows === 1) table.header.push(cell);
    }
  }

  /** Text of the cell being read; a paragraph's end is a space. */
  text(text: string): void {
    if (this.cell && this.cell.label.length < LABEL_LENGTH)
      this.cell.label = (this.cell.label + text)
        .replace(/[^\p{L}\p{N}/.-]+/gu, ' ')
        .trimStart()
        .slice(0, LABEL_LENGTH);
  }
}

/** What a cell holds, once the document has been read. In a table inside a cell its own columns count, where it has any. */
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
