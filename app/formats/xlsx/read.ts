import { LIMITS, NOT_READ, ReadFailure, type ReadOptions, type Sheet } from '../table';
import { pauser } from '../turns';
import { ZipError, zipEntry } from '../zip';
import { attr, tagStrings, namespacePrefix, tags, textOf } from './markup';
import { readWorksheetRows } from './rows';
import { readStyles } from './values';

const MOST_SHEETS = 30;
const MOST_STRINGS = 2_000_000;
/** Limits worksheet lookups, including failed ones: a malicious workbook can list a million missing sheets. */
const MOST_LOOKUPS = 100;

type Part = (name: string) => Promise<string>;
type Pause = () => Promise<void>;

/**
 * Reads the sheets of an Excel workbook (.xlsx). Formulas yield their cached results, and numbers their unformatted
 * values. Number formats are applied only to dates and zero-padded codes.
 */
export async function readXlsx(bytes: Uint8Array, { abandoned }: ReadOptions = {}): Promise<Sheet[]> {
  const budget = { left: LIMITS.workbook };
  const part: Part = name =>
    zipEntry(bytes, name, { kind: 'Excel', max: LIMITS.unpacked, budget, looseNames: true });
  const workbook = await part('xl/workbook.xml').catch((error: unknown) => {
    throw unopened(error);
  });
  try {
    return await readSheets(workbook, part, pauser(abandoned));
  } catch (error) {
    throw unfinished(error);
  }
}

async function readSheets(workbook: string, part: Part, pause: Pause): Promise<Sheet[]> {
  const optional: Part = name =>
    part(name).catch((error: unknown) => {
      if (error instanceof ZipError && error.code === 'missing') return '';
      throw error;
    });
  const targets = readTargets(await optional('xl/_rels/workbook.xml.rels'));
  const shared = {
    string: await readStrings(await optional('xl/sharedStrings.xml'), pause),
    styles: readStyles(await optional('xl/styles.xml')),
    date1904: false,
  };
  for (const { attributes } of tags(workbook, 'workbookPr'))
    shared.date1904 = /^(?:1|true)$/.test(attr(attributes, 'date1904') ?? '');

  const sheets: Sheet[] = [];
  const read = new Set<string>();
  let count = 0;
  for (const { attributes } of tags(workbook, 'sheet')) {
    count++;
    if (sheets.length === MOST_SHEETS || read.size === MOST_LOOKUPS) break;
    const id = attr(attributes, 'r:id') ?? attr(attributes, 'id') ?? '';
    const path = targets.get(id) ?? `xl/worksheets/sheet${count}.xml`;
    // Chart sheets have no rows, and a file may list the same worksheet many times.
    if (!path.includes('worksheets/') || read.has(path)) continue;
    read.add(path);
    await pause();
    const xml = await optional(path);
    if (!xml) continue;
    sheets.push({
      name: (attr(attributes, 'name') || `Sheet ${count}`).slice(0, 80),
      ...(await readWorksheetRows(xml, shared, pause)),
      hidden: /hidden/i.test(attr(attributes, 'state') ?? ''),
    });
  }
  return sheets;
}

/** Maps the workbook's relationship ids to paths in the archive. */
function readTargets(xml: string): Map<string, string> {
  const targets = new Map<string, string>();
  for (const { attributes } of tags(xml, 'Relationship')) {
    const id = attr(attributes, 'Id');
    const target = attr(attributes, 'Target')?.replaceAll('\\', '/').toLowerCase();
    if (id && target)
      targets.set(id, target.startsWith('/') ? target.slice(1) : `xl/${target.replace(/^\.\//, '')}`);
  }
  return targets;
}

/**
 * Returns a lookup of shared strings by index. Strings are decoded on demand, because in a large workbook most belong
 * to rows beyond the limit.
 */
async function readStrings(xml: string, pause: Pause): Promise<(place: number) => string> {
  const strings: string[] = [];
  for (const { inner } of tags(xml, 'si', MOST_STRINGS)) if (strings.push(inner) % 1024 === 0) await pause();

  const run = tagStrings(`${namespacePrefix(xml, 't')}t`);
  const texts: string[] = [];
  return place => {
    const inner = strings[place];
    if (!inner) return '';
    // Keep one character more than the limit, so that the row reader can detect the truncation.
    return (texts[place] ??= textOf(inner, run)
      .trim()
      .slice(0, LIMITS.cell + 1));
  };
}

const tooBig = `This file unpacks into more than Zarn will read. ${NOT_READ} Save only the sheet with your kit as CSV and try that.`;

function unopened(cause: unknown): ReadFailure {
  const code = cause instanceof ZipError ? cause.code : undefined;
  if (code === 'big') return new ReadFailure('big', tooBig, { cause });
  if (code === 'missing')
    return new ReadFailure(
      'kind',
      `This file is not an Excel workbook (a Numbers or Pages file, or a zip of something else). ${NOT_READ} In Numbers, choose File → Export To → CSV or Excel, and pick that file.`,
      { cause },
    );
  return new ReadFailure(
    'damaged',
    `This Excel file could not be opened: it looks damaged or is protected with a password. ${NOT_READ} Saving it again as .xlsx or CSV usually helps.`,
    { cause },
  );
}

function unfinished(cause: unknown): ReadFailure {
  if (cause instanceof ReadFailure) return cause;
  if (cause instanceof ZipError && cause.code === 'big') return new ReadFailure('big', tooBig, { cause });
  return new ReadFailure(
    'damaged',
    `This Excel file could not be read all the way through: it looks damaged. ${NOT_READ} Saving it again as .xlsx or CSV usually helps.`,
    { cause },
  );
}
