/*
 * Opens the invoice page with documents packed into its address and checks what a client sees,
 * prints and downloads. A document is written as JSON, deflated and put after the `#`, so a test
 * varies it by spreading new fields over the fixture. The print tests read the text of each sheet
 * from a PDF, and the damaged or oversized links must end in a message. The last test builds two
 * pages with Vite and expects the build to refuse a script that can reach the store.
 */
import axe from 'axe-core';
import { execFileSync } from 'node:child_process';
import { resolve } from 'node:path';
import { deflateRawSync } from 'node:zlib';
import type { Page } from 'playwright';
import { build } from 'vite';
import { expect, inject, test } from 'vitest';
import { INVOICE } from '../app/paperwork/document/fixtures/invoice';
import { restrictedPagesLoadNoStore } from '../scripts/public-pages.mjs';
import { device, openApp, PHONE } from './app';
import { pdfPages } from './pdf';

/**
 * Base64url uses only letters, digits, `-` and `_`, so the packed document needs no escaping in
 * the fragment.
 */
const link = (doc: unknown): string =>
  `invoice.html#1.${deflateRawSync(JSON.stringify(doc)).toString('base64url')}`;

const open = async (path: string): Promise<Page> => openApp(await device({ viewport: PHONE }), path);

/**
 * Waits for the download before it clicks, because the event could otherwise pass unheard. It
 * needs `pdftotext` on the machine, and `-layout` keeps a caption and its amount on one line,
 * which the patterns of the callers rely on.
 */
async function savePdf(page: Page): Promise<{ name: string; text: string }> {
  const [file] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: 'Save PDF' }).click(),
  ]);
  const text = execFileSync('pdftotext', ['-layout', await file.path(), '-'], { encoding: 'utf8' });
  return { name: file.suggestedFilename(), text };
}

test('a client on a phone sees what to pay, how and by when, and saves the PDF', async () => {
  // A word of 60 letters and a long unit try to push the table wider than the paper, while the
  // price of 0 leaves the totals as they were.
  const wide = { desc: 'x'.repeat(60), qty: 12.25, unit: 'Produktionstag(inkl.Anreise)', price: 0 };
  // Rows without a quantity or price lengthen the PDF to three sheets without changing what is
  // owed.
  const extra = Array.from({ length: 70 }, (_, i) => ({ desc: `Extra ${i}` }));
  const lines = [...(INVOICE.lines ?? []), wide, ...extra];
  // The `?bcc=x` must end up escaped inside the address and not become a further field of the
  // mail.
  const page = await open(link({ ...INVOICE, lines, due: '2099-12-05', email: 'zoe@a.example?bcc=x' }));
  await page.locator('.qr-box svg').waitFor();
  expect(await page.title()).toBe('Invoice INV/0007 — Spring campaign');
  expect(await page.locator('.tag').textContent()).toBe('£1,539.00 due by 5 Dec 2099');
  expect(await page.getByRole('link', { name: 'Reply' }).getAttribute('href')).toBe(
    'mailto:zoe@a.example%3Fbcc%3Dx?subject=Invoice%20INV%2F0007',
  );
  expect(await page.locator('.paper').evaluate(paper => paper.scrollWidth - paper.clientWidth)).toBe(0);
  // The client zooms the page to 200 %.
  await page.setViewportSize({ width: PHONE.width / 2, height: PHONE.height / 2 });
  // A range over the text gives one rectangle for each line it occupies, so 1 means that the
  // caption doesn't wrap.
  const linesOfCaption = await page.getByText('Subtotal').evaluate(caption => {
    const range = document.createRange();
    range.selectNodeContents(caption);
    return range.getClientRects().length;
  });
  expect(linesOfCaption).toBe(1);
  await page.setViewportSize(PHONE);

  // axe has to run inside the page, so its source is evaluated there first and leaves a global
  // behind.
  await page.evaluate(axe.source);
  const { violations } = await page.evaluate(() => (globalThis as unknown as { axe: typeof axe }).axe.run());
  expect(violations.map(({ id }) => id)).toEqual([]);

  await page.getByRole('button', { name: 'How to pay' }).press('Enter');
  await page.keyboard.press('Tab');
  // Enter on the button must move the focus into the payment section, or the next Tab would land
  // elsewhere. The link asks for the balance of 1539.00, not for the total of 2439.00.
  expect(await page.locator(':focus').getAttribute('href')).toBe('https://paypal.me/northlight/1539.00GBP');

  const { name, text } = await savePdf(page);
  expect(name).toBe('invoice-inv-0007.pdf');
  expect(text).toMatch(
    /Extra 69[^]*Total +£2,439\.00[^]*Balance due +£1,539\.00[^]*Made with Zarn +3 ?\/ ?3/,
  );

  await page.emulateMedia({ media: 'print' });
  expect(await page.locator('.bar:visible, .closing:visible').count()).toBe(0);

  // Only the fragment differs, which doesn't load a page by itself.
  await page.goto(inject('app') + link({ ...INVOICE, kind: 'quote', number: 'Q-0002' }));
  // The old invoice stays on the page until the new fragment has been handled, so the count below
  // must wait for the new number.
  await page.locator('.cs-when', { hasText: 'Q-0002' }).waitFor();
  expect(await page.locator('.pay-sec').count()).toBe(0);
});

// Each row holds a name, a document, the smallest number of extra rows to try and the text that
// must share the last sheet with the footer.
test.each([
  ['an invoice', INVOICE, 2, /how to pay/i],
  ['a quote', { ...INVOICE, kind: 'quote' }, 17, /total[^]*terms|total[^]*notes/i],
  ['a quote without notes', { ...INVOICE, kind: 'quote', notes: '' }, 19, /extra[^]*extra[^]*total/i],
])('the printed footer of %s is never alone on a sheet', async (_, doc, fewest, ending) => {
  const page = await open('');
  const sheets: string[][] = [];
  // Seven lengths in a row move the end of the document across the edge of the sheet. For the
  // invoice these are 2 to 8 extra rows.
  for (let extra = fewest; extra < fewest + 7; extra++) {
    const lines = [...(INVOICE.lines ?? []), ...Array.from({ length: extra }, () => ({ desc: 'Extra' }))];
    // The page isn't reloaded between the lengths, so a number of its own shows when this document
    // has replaced the last.
    const number = `No-${extra}`;
    await page.goto(inject('app') + link({ ...doc, number, lines }));
    await page.locator('.cs-when', { hasText: number }).waitFor();
    // The QR code is drawn later than the text and takes up height, so printing before it is there
    // would measure a shorter document.
    if (doc === INVOICE) await page.locator('.qr-box svg').waitFor();
    sheets.push(pdfPages(await page.pdf({ format: 'A4' })));
  }
  const counts = new Set(sheets.map(({ length }) => length));
  // Both one and two sheets have to occur. Otherwise the lengths no longer cross the page break,
  // and the check below would prove little.
  expect(counts).toEqual(new Set([1, 2]));
  for (const pages of sheets) expect(pages.at(-1)).toMatch(ending);
});

test('notes of many short lines begin on the first sheet', async () => {
  const notes = Array.from({ length: 45 }, (_, at) => `Point ${at + 1}`).join('\n');
  const page = await open(link({ ...INVOICE, kind: 'quote', notes }));
  const pages = pdfPages(await page.pdf({ format: 'A4' }));
  // Points on both sheets show that the notes flow over the break instead of moving to the second
  // sheet as a block.
  expect(pages.map(text => /Point \d/.test(text))).toEqual([true, true]);
});

test('no empty sheet follows the last line, wherever on the paper that is', async () => {
  const page = await open(link(INVOICE));
  await page.locator('.qr-box svg').waitFor();
  // The handle keeps hold of the element in the page, so the loop can resize it without opening
  // the document again.
  const spacer = await page.evaluateHandle(() => {
    const element = document.createElement('div');
    document.querySelector('.cs-doc table')?.before(element);
    return element;
  });
  // Steps of 4 px from 0 to 236 print the document with its end at 60 different heights.
  for (let height = 0; height < 240; height += 4) {
    await spacer.evaluate((element, px) => (element.style.height = `${px}px`), height);
    expect(pdfPages(await page.pdf({ format: 'A4' })).map(text => !!text.trim())).not.toContain(false);
  }
});

test('the PDF has Latin digits on an Arabic device, and other scripts are reported first', async () => {
  // A context gets its locale when it is created, so a second one is made in the browser that
  // `device` uses.
  const context = await (await device()).browser()!.newContext({ locale: 'ar-EG' });
  const page = await openApp(context, link({ ...INVOICE, title: 'حملة' }));
  expect(await page.locator('.tag').textContent()).toContain('١٬٥٣٩');
  const questions: string[] = [];
  // Accepting the question lets the save go on; the messages are kept to show that it was asked
  // exactly once.
  page.on('dialog', dialog => {
    questions.push(dialog.message());
    return dialog.accept();
  });
  expect((await savePdf(page)).text).toMatch(/21 Nov 2026[^]*Balance due +£1,539\.00/);
  expect(questions).toEqual([expect.stringContaining('can’t show some characters')]);
});

test('markup and script addresses in a link stay inert', async () => {
  const markup = '<img src=x onerror=alert(1)>';
  const pay = { methods: [{ type: 'link', value: 'javascript:alert(1)' }], payment: markup };
  const page = await open(link({ ...INVOICE, title: markup, from: [markup], pay, email: '' }));
  // Text equal to the markup shows that it was never parsed, since an element would leave no such
  // text.
  expect(await page.locator('.pay-sec .cs-pre').textContent()).toBe(markup);
  expect(await page.locator('img, .bar a, .paper a').count()).toBe(0);
});

const DAMAGED = 'It is incomplete or damaged.';
const TOO_BIG = 'This link holds too much to open.';

// The oversized documents are repetitive and shrink to short links, so the length of a link says
// little about its content. In the currency case, a sign of 98,000 characters on 2000 rows would
// put 196 million characters on the page.
test.each([
  ['no fragment', 'invoice.html', 'This link does not contain a document.'],
  ['a link that was cut short', link(INVOICE).slice(0, -40), DAMAGED],
  ['another kind', link({ kind: 'crew', number: '1' }), DAMAGED],
  ['no number', link({ ...INVOICE, number: '' }), DAMAGED],
  ['lines that are not a list', link({ ...INVOICE, lines: 'x' }), DAMAGED],
  ['a negative deposit', link({ ...INVOICE, deposit: -500 }), DAMAGED],
  ['a price that is an object', link({ ...INVOICE, lines: [{ price: {} }] }), DAMAGED],
  ['too many bytes', link({ ...INVOICE, extra: 'x'.repeat(3_000_000) }), TOO_BIG],
  [
    'a huge currency sign on every row',
    link({ ...INVOICE, currency: 'x '.repeat(49_000), lines: Array(2000).fill({ qty: 1, price: 1 }) }),
    TOO_BIG,
  ],
  ['enough rows to freeze the page', link({ ...INVOICE, lines: Array(900_000).fill({}) }), TOO_BIG],
])('%s ends in a sentence', async (_, path, message) => {
  const page = await open(path);
  expect(await page.getByRole('alert').innerText()).toBe(
    `This link does not open an invoice\n\n${message}\n\nAsk the person who sent it for a fresh link, or for the PDF.`,
  );
  expect(await page.locator('.bar').innerHTML()).toBe('');
});

test('a browser that can’t decompress is told to ask for the PDF', async () => {
  const context = await device();
  // Runs before the page's own scripts, so they find a browser without the decompressor.
  await context.addInitScript('delete window.DecompressionStream');
  const page = await openApp(context, link(INVOICE));
  expect(await page.getByRole('alert').innerText()).toMatch(
    /too old[^]*Or ask the person who sent it for the PDF\.$/,
  );
});

test.each([
  ['invoice.html', '/invoice-page/main.ts'],
  ['prompter.html', '/window/window.ts'],
])('the build fails if %s can load the store, even lazily', async (page, script) => {
  const root = resolve(import.meta.dirname, '../app');
  const building = build({
    configFile: false,
    root,
    logLevel: 'silent',
    build: { write: false, rollupOptions: { input: resolve(root, page) } },
    plugins: [
      {
        name: 'import-the-store',
        // Adds a lazy import of the store to the page's own script and leaves other modules
        // unchanged by returning null.
        transform: (code, id) => (id.endsWith(script) ? `${code};import('../../core/store/database')` : null),
      },
      restrictedPagesLoadNoStore(),
    ],
  });
  // The pattern tells the plugin's refusal from a build that fails for another reason.
  await expect(building).rejects.toThrow(/must not load .*\/core\//);
});
