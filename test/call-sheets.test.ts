import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { FIVE_DAYS, ONE_DAY, shoots } from '../app/paperwork/callsheet/fixtures/shoots';
import { device, goTo, openApp, PHONE, stored, tabTo, setHidden } from './app';
import { pdfPages } from './pdf';
import { toasted } from './toasts';

async function openSheet(page: Page, title: RegExp): Promise<void> {
  await page.getByRole('button', { name: 'Call sheets' }).click();
  await page.getByRole('dialog').getByRole('button', { name: title }).click();
  await page.locator('.cs-paper').waitFor();
}

async function download(page: Page, name: string): Promise<{ name: string; bytes: Buffer }> {
  const [file] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name }).click(),
  ]);
  return { name: file.suggestedFilename(), bytes: await readFile(await file.path()) };
}

/** Lower case with single spaces, because each form sets its headings and columns differently. */
const plain = (text: string): string => text.replace(/\s+/g, ' ').toLowerCase();

/** Returns the texts that don't occur in `whole` in this order. */
function outOfOrder(texts: string[], whole: string): string[] {
  let from = 0;
  return texts.filter(text => {
    const at = plain(whole).indexOf(plain(text).trim(), from);
    from = Math.max(from, at);
    return at < 0;
  });
}

test('the page, the PDF, the web page and the printout say the same things in the same order', async () => {
  const title = 'Spring <b>campaign</b> & </title>';
  const context = await device({ data: shoots({ ...ONE_DAY, title }) });
  const page = await openApp(context);
  await openSheet(page, /Spring/);
  const content = '.cs-doc :is(h2, h4, .cs-time b, .cs-kv > *, th, td, .cs-sec > p)';
  const shown = await page.locator(content).allTextContents();
  expect(shown).toEqual(expect.arrayContaining([title, 'Ana Ruiz', 'Royal Infirmary', 'Radio channel 4']));

  const pdf = await download(page, 'Save PDF');
  expect(pdf.name).toBe('call-sheet-spring-b-campaign-b-title-2031-06-10.pdf');
  expect(outOfOrder(shown, pdfPages(pdf.bytes).join('\n'))).toEqual([]);

  const html = await download(page, 'Web page');
  await page.evaluate(() => void (window.print = () => document.body.setAttribute('data-printed', '')));
  await page.getByRole('button', { name: 'Print' }).click();
  await page.locator('[data-printed]').waitFor();
  expect(await page.locator('#print-root').locator(content).allTextContents()).toEqual(shown);
  const printout = pdfPages(await page.pdf({ format: 'A4' })).join('\n');
  expect(printout).toContain('Royal Infirmary');
  expect(printout).not.toContain('Edit sheet');

  const saved = await context.newPage();
  await saved.setContent(html.bytes.toString());
  expect(await saved.title()).toBe(`Call sheet — ${title}`);
  expect(await saved.locator(content).allTextContents()).toEqual(shown);
});

test('on an Arabic device, a PDF of Latin text has no missing characters', async () => {
  const page = await openApp(
    await device({
      locale: 'ar-EG',
      timezoneId: 'Africa/Cairo',
      data: shoots({ ...ONE_DAY, endDate: '2031-06-11' }),
    }),
  );
  await openSheet(page, /Spring/);
  const text = pdfPages((await download(page, 'Save PDF')).bytes).join('\n');
  expect(text).toContain('Tuesday, 10 June 2031 – Wednesday, 11 June 2031');
  expect(text).not.toContain('?');
});

test('a long sheet fits a phone, prints everyone, and reads as sent on a device in another language and zone', async () => {
  const shoot = shoots(FIVE_DAYS);
  const profile = { ...shoot.profile, business: 'Medienproduktionsgesellschaft Lind' };
  const context = await device({ data: { ...shoot, profile }, viewport: PHONE });
  const page = await openApp(context);
  const width = (of: Page): Promise<number> => of.evaluate(() => document.documentElement.scrollWidth);
  const setWidth = async (of: Page): Promise<number | undefined> =>
    (await of.locator('.cs-scenes td', { hasText: 'Roastery' }).first().boundingBox())?.width;
  await openSheet(page, /Long Way/);
  expect(await width(page)).toBeLessThanOrEqual(PHONE.width);
  expect(await setWidth(page)).toBeGreaterThan(PHONE.width / 2);
  await page.getByRole('button', { name: 'Edit sheet' }).dblclick();
  expect(await width(page)).toBeLessThanOrEqual(PHONE.width);
  await page.getByRole('button', { name: 'Cancel' }).click();

  const pages = pdfPages((await download(page, 'Save PDF')).bytes);
  expect(
    outOfOrder(
      (FIVE_DAYS.hires ?? []).map(({ phone = '' }) => phone),
      pages.join('\n'),
    ),
  ).toEqual([]);
  const html = await download(page, 'Web page');
  await page.getByText('✅ Sent').waitFor();
  const data = await stored(page);

  const saved = await context.newPage();
  await saved.setContent(html.bytes.toString());
  expect(await width(saved)).toBeLessThanOrEqual(PHONE.width);
  expect(await setWidth(saved)).toBeGreaterThan(PHONE.width / 2);
  // The schedule must start on the first page, although it doesn't fit there completely.
  expect(pdfPages(await saved.pdf({ format: 'A4' }))[0]).toContain('Crew call and breakfast');

  const abroad = await openApp(await device({ data, locale: 'ja-JP', timezoneId: 'Asia/Tokyo' }));
  await openSheet(abroad, /Long Way/);
  expect(await abroad.locator('.status-line').textContent()).toMatch(/^✅ Sent/);
  expect(await abroad.locator('.cs-paper').textContent()).toContain(
    '(sun times in JST, not the venue’s local time)',
  );
});

test('a draft typed by keyboard survives another section and a reload, and the booking shows the sheet’s state', async () => {
  const page = await openApp(await device({ data: shoots({ ...ONE_DAY, status: 'Prepped' }) }));
  await openSheet(page, /Spring/);
  const typeLine = async (text: string): Promise<void> => {
    await tabTo(page, page.getByRole('button', { name: 'Edit sheet' }));
    await page.keyboard.press('Enter');
    await tabTo(page, page.getByRole('button', { name: 'Add line' }));
    await page.keyboard.press('Enter');
    await tabTo(page, page.getByLabel('What happens').last());
    await page.keyboard.type(text);
  };
  await typeLine('Drone');
  await goTo(page, 'crew');
  await toasted(page, 'Call sheet saved (v3)');
  await goTo(page, 'bookings');
  await page.getByRole('button', { name: 'Mark as sent' }).click();
  await typeLine('Stills');
  await page.reload();

  await openSheet(page, /Spring/);
  expect(await page.locator('.cs-schedule td').allTextContents()).toEqual(
    expect.arrayContaining(['Drone', 'Stills']),
  );
  await page.locator('.back-btn').click();
  await page.getByRole('button', { name: 'Call sheet · changed ⚠' }).waitFor();
  await page.getByText('Workflow, budget, quote & invoice').click();
  expect(await page.getByRole('checkbox', { name: 'Call sheet sent' }).isChecked()).toBe(true);
  await page.getByRole('button', { name: /Call sheet sent/ }).click();
  await page.getByText('Changed since it was sent').waitFor();
});

test('a draft is in the vault when hiding seals the store, and Cancel still undoes it afterwards', async () => {
  const page = await openApp(await device({ data: shoots(ONE_DAY), viewport: PHONE }));
  const storedSheet = async (): Promise<unknown> => (await stored(page)).bookings?.[0]?.callSheet;
  await openSheet(page, /Spring/);
  await page.getByRole('button', { name: 'Edit sheet' }).click();
  await page.getByPlaceholder('e.g. 14°C').fill('Fog');

  await setHidden(page, true);
  await page.waitForFunction(() => localStorage.getItem('huvo-db-v1') === null);
  expect(await storedSheet()).toMatchObject({ weather: 'Fog', version: 3 });

  await setHidden(page, false);
  await expect.poll(() => page.getByPlaceholder('e.g. 14°C').inputValue()).toBe('Fog');
  await page.getByRole('button', { name: 'Cancel' }).click();
  await expect.poll(storedSheet).toEqual(ONE_DAY.callSheet);
});
