import { expect, test, vi } from 'vitest';
import { makePdf } from '../pdf/make';
import { pdfToLines } from './pdf-text';

const files = import.meta.glob<string>('./fixtures/*.pdf', { query: '?url', import: 'default', eager: true });
const fixture = async (name: string) => (await fetch(files[`./fixtures/${name}`] ?? '')).blob();
const read = async (file: Blob) =>
  (await pdfToLines(file)).map(({ text, dir }) => (dir ? `dir: ${text}` : text));

// Freeze the five-second timeouts of `pdfToLines`, which even a valid PDF can exceed on a busy machine.
vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });

test('a screenplay with a speech that runs over the page', async () => {
  const tide = 'and the tide comes in over the stones of the yard where the boats lie ';
  expect(await read(await fixture('libreoffice.pdf'))).toEqual([
    'EXT. YARD - DAWN',
    'Ropes, fog, a bell.',
    'IDA',
    `Listen, ${tide.repeat(50)}until noon.`,
    'She goes.',
  ]);
});

test('a two-column script with headings on the first page only', async () => {
  expect(await read(await fixture('libreoffice-columns.pdf'))).toEqual([
    'dir: A crane turns over the harbour, slowly, in the first light',
    'Every morning starts here.',
    'dir: Hands',
    'And nobody ever asks who is already at work before the ferry comes.',
    'dir: The ferry',
    'We do.',
  ]);
});

test('columns on a page that is displayed rotated', async () => {
  expect(await read(await fixture('rot-landscape.pdf'))).toEqual([
    'dir: Wide of the harbour',
    'Every morning starts here.',
    'dir: Hands coil a rope',
    'Nobody asks who came first.',
  ]);
});

test.each([
  ['prose-oneglyph.pdf', /^Welcome to Acme\. We have been [ -~]+ Come and see us\.$/],
  ['prose-videoaudio.pdf', /^Welcome to Acme\. This is what we make\. Video: [^:]+ Audio:[^:]+ see us\.$/],
])('%s is all spoken text', async (name, text) => {
  expect((await read(await fixture(name))).join(' ')).toMatch(text);
});

test('Japanese text that needs a predefined CMap', async () => {
  expect(await read(await fixture('reportlab-japanese.pdf'))).toEqual(['港の朝。']);
});

test('a PDF written by makePdf', async () => {
  const sentence = 'A paragraph that is long enough to be wrapped. ';
  const blocks = [
    { type: 'title' as const, text: 'Café “Größe” – 5 €' },
    { type: 'space' as const, h: 20 },
    { type: 'text' as const, text: sentence.repeat(4) },
  ];
  expect(await read(new Blob([makePdf({ blocks })]))).toEqual([
    'Café “Größe” – 5 €',
    sentence.repeat(4).trim(),
    '1 / 1',
  ]);
});

/** Builds a minimal PDF with one text per page. Its font has no Unicode mapping for the character codes 1 and 2. */
function bare(...pages: string[]): Blob {
  const kids = pages.map((_, page) => `${page * 2 + 9} 0 R`).join(' ');
  const objects = pages.map((text, page) => {
    const content = text && `BT /F 12 Tf 9 9 Td (${text}) Tj ET`;
    return `${page * 2 + 9} 0 obj<</Type/Page/Parent 2 0 R/Contents ${page * 2 + 10} 0 R>>endobj
${page * 2 + 10} 0 obj<</Length ${content.length}>>stream\n${content}\nendstream endobj`;
  });
  return new Blob([
    `%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Count ${pages.length}/Kids[${kids}]/MediaBox[0 0 99 99]/Resources<</Font<</F 3 0 R>>>>>>endobj
3 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding<</Differences[1/g1/g2]>>>>endobj
${objects.join('\n')}\ntrailer<</Root 1 0 R>>`,
  ]);
}

test('reads only the first 500 pages', async () => {
  const lines = await read(bare(...Array.from({ length: 501 }, (_, page) => `Page ${page + 1}.`)));
  expect([lines.length, lines.at(-1)]).toEqual([500, 'Page 500.']);
});

test('a page with too many text pieces is rejected', async () => {
  const file = bare(`a) Tj ${'50 9 Td (a) Tj -50 -9 Td (a) Tj '.repeat(75_000)}(a`);
  await expect(pdfToLines(file)).rejects.toThrow('Could not read this PDF');
});

test('a failure to load pdf.js is retried for the next file', async () => {
  class Unreachable extends EventTarget {
    constructor() {
      super();
      queueMicrotask(() => this.dispatchEvent(new Event('error')));
    }
  }
  vi.stubGlobal('Worker', Unreachable);
  const fetched = pdfToLines(bare('One'));
  await expect(fetched).rejects.toThrow(/^The PDF reader could not be fetched\. It needs a connection/);
  vi.unstubAllGlobals();
  expect(await read(bare('One'))).toEqual(['One']);
});

test.each([
  [
    'This PDF is locked with a password. Save a copy without one, or paste the text.',
    () => fixture('qpdf-locked.pdf'),
  ],
  ['Could not read this PDF', () => new Blob(['INT. SEA'])],
  ['This PDF is too big to open', () => new Blob([new Uint8Array(60_000_001)])],
  [
    'No text found in this PDF. A scanned script has none: ask for the original file, or paste the words.',
    () => bare('', ''),
  ],
  [
    'No text found in this PDF. A scanned script has none: ask for the original file, or paste the words.',
    () => bare('\\001\\002'),
  ],
])('%s', async (message, file) => {
  await expect(pdfToLines(await file())).rejects.toThrow(message);
});
