/** Lists start high on the screen, and no page is wider than a small phone. */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { DESK, device, goTo, openApp, PHONE } from './app';
import { sampleData } from './sample';

const press = (page: Page, name: string | RegExp): Promise<void> =>
  page.getByRole('button', { name }).first().click();

/** The distance from the top of the page, however far the page is scrolled. */
const topOf = (page: Page, selector: string): Promise<number> =>
  page
    .locator(selector)
    .first()
    .evaluate(element => element.getBoundingClientRect().top + scrollY);

// Each limit is the greatest allowed distance in CSS pixels from the top of the page to the upper
// edge of the first item. Whatever stands above a list can't grow past it unnoticed.
test('the first strip and the first item are in the upper part of the screen', async () => {
  const page = await openApp(await device({ viewport: PHONE, data: sampleData() }));
  expect(await topOf(page, '.bk-month .list > .card')).toBeLessThanOrEqual(700);
  await press(page, /^Bakehouse brand film/);
  expect(await topOf(page, '#bk-hours .btn.primary')).toBeLessThanOrEqual(690);
  await press(page, /^🎬 Stripboard/);
  expect(await topOf(page, '.sb-strip')).toBeLessThanOrEqual(540);
  await goTo(page, 'gear');
  expect(await topOf(page, '.gear-card')).toBeLessThanOrEqual(600);
  await goTo(page, 'tcnotes');
  await press(page, /^Bakehouse/);
  expect(await topOf(page, '.tc-note')).toBeLessThanOrEqual(690);

  const desk = await openApp(await device({ viewport: DESK, data: sampleData() }));
  await goTo(desk, 'gear');
  expect(await topOf(desk, '.gear-card')).toBeLessThanOrEqual(480);
  await goTo(desk, 'tcnotes');
  await press(desk, /^Bakehouse/);
  expect(await topOf(desk, '.tc-note')).toBeLessThanOrEqual(600);
});

test.each([
  [320, 'xlarge'],
  [360, 'normal'],
])('nothing scrolls sideways at %i px with %s text and a long name on the clock', async (width, text) => {
  // Without spaces the browser has no ordinary place to break the name, so it would push a box
  // wider unless the styles allow a break.
  const title = '2026_Northwind_BrandFilm_Autumn_Campaign';
  // Replacing the name in the JSON text changes it wherever the sample repeats it, not just in the
  // booking's title.
  const data = JSON.stringify(sampleData()).replaceAll('Bakehouse brand film', title);
  const context = await device({ viewport: { width, height: 700 }, data });
  // The text size is stored before the app's scripts run, so the page starts with it.
  await context.addInitScript(text => localStorage.setItem('huvo-prefs', JSON.stringify({ text })), text);
  const page = await openApp(context);

  // Waits for the element that shows the view is there, then takes the largest overflow of the
  // root and any open sheet. A content width of 335 in a box of 320 gives 15, and 0 means that all
  // of it fits.
  const expectToFit = async (selector: string, name = selector): Promise<void> => {
    await page.locator(selector).first().waitFor();
    // The root's clientWidth includes the scrollbar's gutter; its offsetWidth doesn't.
    const excess = await page.evaluate(() =>
      Math.max(
        ...[...document.querySelectorAll<HTMLElement>('html, .sheet-body')].map(
          it => it.scrollWidth - Math.min(it.clientWidth, it.offsetWidth),
        ),
      ),
    );
    // A soft check lets the remaining views be measured after one has failed, and the name tells
    // which it was.
    expect.soft(excess, name).toBe(0);
  };

  await expectToFit('.bk-month');
  await press(page, title);
  // Starts the clock, so that its bar carries the long name while the views below are measured.
  await press(page, /^[●✂] Start/);
  await page.locator('#bk-work > summary').click();
  await expectToFit('#clockbar .btn');

  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  await expectToFit('.sheet');
  const email = await page.locator('.row-line [type=email]').first().boundingBox();
  // The address needs nearly a full row to be readable: more than 256 px on the screen of 320, and
  // more than 288 px on that of 360.
  expect(email?.width).toBeGreaterThan(width * 0.8);
  await page.keyboard.press('Escape');

  await press(page, /^🎬 Stripboard/);
  await expectToFit('.sb-strip');
  // One rectangle for the word means that the narrow column didn't break it in the middle.
  const linesOfOneWord = await page.locator('.sb-set:text-is("HARBOUR")').evaluate(set => {
    const range = document.createRange();
    range.selectNodeContents(set);
    return range.getClientRects().length;
  });
  expect(linesOfOneWord).toBe(1);
  for (const section of ['crew', 'gear', 'venues', 'insurance', 'field', 'tcnotes', 'settings'] as const) {
    await goTo(page, section);
    await expectToFit('#page h1', section);
  }
  await goTo(page, 'tcnotes');
  await press(page, new RegExp(`^${title}`));
  await expectToFit('.tc-note');
  await page.getByRole('tab', { name: /^Script/ }).click();
  await expectToFit('.script');
});
