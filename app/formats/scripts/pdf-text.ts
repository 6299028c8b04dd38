/** The words of a PDF file as lines of a script. */
// oxlint-disable-next-line import/default -- the build makes it
import workerUrl from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?worker&url';
import type { PageViewport } from 'pdfjs-dist';
import type { TextContent, TextItem } from 'pdfjs-dist/types/src/display/api';
import { PageLines, type Piece } from './pdf-lines';
import type { ScriptLine } from './script';

const MAX_BYTES = 60_000_000;
const MAX_PAGES = 500;

/** Far more than stand on any page. */
const MOST_PIECES = 100_000;
/** Longer than opening a file or reading a page takes on a slow phone, and than reading its pages takes one by one. */
const PATIENCE = 5000;
const PATIENCE_PER_PAGE = 500;

/** With no more than this share of its characters mapped to letters, a file is treated like a scan. */
const LEGIBLE_SHARE = 0.8;

const UNREADABLE = 'Could not read this PDF';
const NOT_FETCHED =
  'The PDF reader could not be fetched. It needs a connection the first time; check it and try again, or paste the text.';
const NO_TEXT =
  'No text found in this PDF. A scanned script has none: ask for the original file, or paste the words.';

export async function pdfToLines(file: Blob): Promise<ScriptLine[]> {
  if (file.size > MAX_BYTES) throw new Error('This PDF is too big to open');
  const { pdfjs, thread } = await loadReader();
  const pages = new PageLines();
  const tables = new CharacterTables();
  try {
    const pdf = await inTime(openPdf(pdfjs, thread, await file.arrayBuffer(), tables), PATIENCE);
    let end = performance.now() + PATIENCE;
    for (let page = 1; page <= Math.min(pdf.numPages, MAX_PAGES); page++) {
      end += PATIENCE_PER_PAGE;
      const patience = Math.min(PATIENCE, end - performance.now());
      pages.add(await inTime(pdf.getPage(page).then(piecesOf), patience));
    }
  } catch (failure) {
    if (!tables.missing) throw failure;
  } finally {
    // With its thread goes everything that the reader held of the file.
    thread.terminate();
  }
  if (tables.missing) throw new Error(NOT_FETCHED);
  // pdf.js returns control characters for glyphs that a font doesn't map to letters.
  const lines = pages.lines
    .map(line => ({
      ...line,
      text: line.text
        .replace(/\p{Cc}/gu, '')
        .replace(/ +/g, ' ')
        .trim(),
    }))
    .filter(({ text }) => text);
  if (characterCount(lines) <= characterCount(pages.lines) * LEGIBLE_SHARE) throw new Error(NO_TEXT);
  return lines;
}

const characterCount = (lines: ScriptLine[]): number =>
  lines.reduce((sum, { text }) => sum + text.replaceAll(' ', '').length, 0);

type Pdfjs = typeof import('pdfjs-dist');
type Page = Awaited<ReturnType<Awaited<ReturnType<typeof openPdf>>['getPage']>>;

/** Fetched when the first PDF is opened. A failure leaves nothing behind, so that the next one tries again. */
async function loadReader(): Promise<{ pdfjs: Pdfjs; thread: Worker }> {
  let thread: Worker | undefined;
  try {
    // First, because some browsers never try again to import what failed once.
    thread = await startThread();
    // The build for older browsers: the other one needs what the newest have only had for months.
    return { pdfjs: await import('pdfjs-dist/legacy/build/pdf.mjs'), thread };
  } catch {
    thread?.terminate();
    throw new Error(NOT_FETCHED);
  }
}

/** The reader works in a thread of its own, so that a long or hostile file doesn't hold up the page. */
function startThread(): Promise<Worker> {
  const thread = new Worker(workerUrl, { type: 'module' });
  return new Promise((resolve, reject) => {
    thread.addEventListener('message', () => resolve(thread), { once: true });
    thread.addEventListener('error', () => reject(new Error('The thread did not start')), { once: true });
  });
}

async function openPdf(pdfjs: Pdfjs, thread: Worker, data: ArrayBuffer, tables: CharacterTables) {
  try {
    return await pdfjs.getDocument({
      data,
      // Its types forget what a port is.
      worker: new pdfjs.PDFWorker({ port: thread as unknown as null }),
      verbosity: pdfjs.VerbosityLevel.ERRORS,
      // Only the text is wanted: nothing in the file is turned into code, and no font is loaded.
      isEvalSupported: false,
      disableFontFace: true,
      useSystemFonts: false,
      BinaryDataFactory: function () {
        return tables;
      },
    }).promise;
  } catch (failure) {
    if (failure instanceof Error && /password/i.test(failure.name))
      throw new Error('This PDF is locked with a password. Save a copy without one, or paste the text.');
    throw new Error(UNREADABLE);
  }
}

/** What the reader asks for beside the file. Fonts and picture decoders it does without. */
class CharacterTables {
  /** Tables that were asked for and haven't come: without them, words are missing. */
  missing = 0;

  async fetch({ kind, filename }: { kind: string; filename: string }): Promise<Uint8Array> {
    if (kind !== 'cMapUrl') throw new Error('Only the text is wanted');
    this.missing++;
    const { characterTable } = await import('./character-tables');
    const table = await characterTable(filename);
    this.missing--;
    return table;
  }
}

async function piecesOf(page: Page): Promise<Piece[]> {
  // Its own gathering of the text needs a way through streams that some browsers lack.
  const reader = page.streamTextContent().getReader() as ReadableStreamDefaultReader<TextContent>;
  const viewport = page.getViewport({ scale: 1 });
  const pieces: Piece[] = [];
  for (;;) {
    const { done, value } = await reader.read();
    if (done) break;
    for (const item of value.items) if ('str' in item) pieces.push(pieceOf(item, viewport));
    if (pieces.length > MOST_PIECES) throw new Error(UNREADABLE);
  }
  page.cleanup();
  return pieces;
}

/** Places a piece as the page is displayed, that is, after the page's /Rotate. The viewport's y grows downward. */
function pieceOf({ str, transform, width, height }: TextItem, viewport: PageViewport): Piece {
  const [, , c = 0, d = 0, e = 0, f = 0] = transform as number[];
  const [x = 0, y = 0] = viewport.convertToViewportPoint(e, f) as number[];
  return { text: str, x, y: -y, width: width || 0, size: Math.hypot(c, d) || height || 10 };
}

/** Some files are made to keep a reader busy for ever. */
async function inTime<T>(work: Promise<T>, patience: number): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(UNREADABLE)), patience);
  });
  try {
    return await Promise.race([work, late]);
  } finally {
    clearTimeout(timer);
  }
}
