/** `npm run screenshots`: renews the README's pictures in `docs/screenshots`, from the built app with sample data. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import type { Page } from 'playwright';
import { test, vi } from 'vitest';
import { DESK, device, goTo, openApp, PHONE } from './app';
import { forecastMildDay } from './forecast';
import { sampleData } from './sample';

const FOLDER = resolve(import.meta.dirname, '../docs/screenshots');

// The sample's venues are in England. The browser inherits this, and shows their sun times in it.
process.env.TZ = 'Europe/London';

/** A fixed day, so that the pictures change only when the app does. */
const NOW = new Date(2026, 5, 22, 9, 30);
/** The day of the sample's next shoot. */
const SHOOT = '2026-06-24';

async function open(viewport: typeof PHONE, colorScheme: 'dark' | 'light'): Promise<Page> {
  vi.setSystemTime(NOW);
  const data = sampleData();
  vi.useRealTimers();
  const context = await device({ viewport, colorScheme, data });
  await context.clock.setSystemTime(NOW);
  await forecastMildDay(context, SHOOT);
  const page = await openApp(context);
  // Linux's default font is much wider than any phone's, so use Roboto where it is installed.
  await page.addStyleTag({ content: 'body { font-family: Roboto, system-ui }' });
  await page.addStyleTag({ content: 'html { scrollbar-gutter: auto } .toast { display: none }' });
  return page;
}

/** Saves the screen as WebP, which Chromium can encode but Playwright doesn't offer. */
async function save(page: Page, name: string, ready: string): Promise<void> {
  await page.locator(ready).first().waitFor();
  await page.mouse.move(0, 0);
  await page.evaluate(() => scrollTo(0, 0));
  const session = await page.context().newCDPSession(page);
  const { data } = await session.send('Page.captureScreenshot', { format: 'webp', quality: 92 });
  mkdirSync(FOLDER, { recursive: true });
  writeFileSync(resolve(FOLDER, `${name}.webp`), data, 'base64');
}

const openBooking = (page: Page): Promise<void> =>
  page.getByRole('button', { name: /^Bakehouse brand film/ }).click();

test('phone', async () => {
  const page = await open(PHONE, 'dark');
  await save(page, 'phone-month', '.cal');
  await openBooking(page);
  await page.getByRole('button', { name: /^🎬 Stripboard/ }).click();
  await save(page, 'phone-stripboard', '.sb-strip');
  await goTo(page, 'gear');
  await save(page, 'phone-equipment', '.gear-card');
});

test('desktop', async () => {
  const page = await open({ ...DESK, height: 900 }, 'light');
  await openBooking(page);
  await save(page, 'desktop-booking', '.wx-card :text("21")');
});
