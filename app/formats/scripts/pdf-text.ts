/**
 * Extracts the text of a PDF file as script lines.
 *
 * @stored-on-first-use pdfjs-dist
 */
// oxlint-disable-next-line import/default -- Vite generates the default export
import workerUrl from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?worker&url';
import type { PageViewport } from 'pdfjs-dist';
import type { TextContent, TextItem } from 'pdfjs-dist/types/src/display/api';
import { PageLines, type Piece } from './pdf-lines';
import type { ScriptLine } from './script';

const MAX_BYTES = 60_000_000;
const MAX_PAGES = 500;

/** The limit of text pieces on one page. Real pages have far fewer. */
const MOST_PIECES = 100_000;
/**
 * Timeouts in ms, generous even for a slow phone: one for each step (opening the file, reading a page), and an
 * allowance per page that limits the total time.
 */
const STEP_TIMEOUT = 5000;
const TIME_PER_PAGE = 500;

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
    const pdf = await withTimeout(openPdf(pdfjs, thread, await file.arrayBuffer(), tables), STEP_TIMEOUT);
    let end = performance.now() + STEP_TIMEOUT;
    for (let page = 1; page <= Math.min(pdf.numPages, MAX_PAGES); page++) {
      end += TIME_PER_PAGE;
      const timeout = Math.min(STEP_TIMEOUT, end - performance.now());
      pages.add(await withTimeout(pdf.getPage(page).then(piecesOf), timeout));
    }
  } catch (failure) {
    if (!tables.missing) throw failure;
  } finally {
    // Terminating the worker frees all the memory that pdf.js used for the file.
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

/** Loads pdf.js and starts its worker. Nothing is cached after a failure, so the next call tries again. */
async function loadReader(): Promise<{ pdfjs: Pdfjs; thread: Worker }> {
  let thread: Worker | undefined;
  try {
    // Start the worker first, as a connection check: some browsers never retry a dynamic import that has failed.
    thread = await startThread();
    // Use the legacy build. The default build needs JavaScript features that only the newest browsers have.
    return { pdfjs: await import('pdfjs-dist/legacy/build/pdf.mjs'), thread };
  } catch {
    thread?.terminate();
    throw new Error(NOT_FETCHED);
  }
}

/** Starts the pdf.js worker, which keeps a long or malicious file from blocking the page. */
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
      // pdf.js types `port` as null, although it accepts a Worker.
      worker: new pdfjs.PDFWorker({ port: thread as unknown as null }),
      verbosity: pdfjs.VerbosityLevel.ERRORS,
      // We only extract text, so pdf.js needn't compile code from the file or load its fonts.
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

/** Serves the CMaps that pdf.js requests. Requests for fonts and image decoders are refused: text needs neither. */
class CharacterTables {
  /** The number of requested CMaps that haven't loaded. If it isn't zero, the extracted text is incomplete. */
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
  // `getTextContent` uses async iteration over a ReadableStream, which Safari lacks, so read the stream directly.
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

/** Rejects if `work` takes longer than `timeout` ms. A malicious file can keep pdf.js busy forever. */
async function withTimeout<T>(work: Promise<T>, timeout: number): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(UNREADABLE)), timeout);
  });
  try {
    return await Promise.race([work, late]);
  } finally {
    clearTimeout(timer);
  }
}
