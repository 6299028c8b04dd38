// Renders the app's icons in every size from icon.svg. Run it after changing that file, and commit the images.
import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { chromium } from 'playwright';
import { chromiumPath } from './chromium.mjs';

const folder = resolve(import.meta.dirname, '../app/public/icons');
const drawing = readFileSync(resolve(folder, 'icon.svg'), 'utf8');
// Phones mask these two sizes to their own shape, so they fill the whole square.
const FULL = new Set([180, 512]);

const browser = await chromium.launch({ executablePath: chromiumPath() });
for (const size of [64, 180, 192, 256, 512]) {
  const page = await browser.newPage({ viewport: { width: size, height: size } });
  const svg = FULL.has(size) ? drawing.replace(/ rx="\d+"/, '') : drawing;
  await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>${svg}`);
  await page.screenshot({ path: resolve(folder, `icon-${size}.png`), omitBackground: true });
  await page.close();
}
await browser.close();
