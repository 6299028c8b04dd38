import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { TimecodeLog } from '../app/core/store/model';
import { device, goTo, newWindow, openApp, PHONE, stored } from './app';
import { cameraShowing } from './signals';
import { toasted } from './toasts';

const log = {
  id: 'l',
  title: 'Harbour film, day 1',
  rate: '25',
  notes: [{ id: 'n', frames: 90_000, text: 'Best one', at: '2026-03-02T06:00:00.000Z' }],
  updatedAt: 1,
};
const data = { version: 1, updatedAt: 1, logs: [log] };

/** Draws a camera's display in a browser, and returns its grey levels as a video has them. */
async function drawnDisplay(timecode: string): Promise<Uint8Array> {
  const page = await newWindow(await device());
  const greys = await page.evaluate(words => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1280, height: 720 });
    const pen = canvas.getContext('2d') as CanvasRenderingContext2D;
    pen.fillStyle = '#181818';
    pen.fillRect(0, 0, 1280, 720);
    pen.fillStyle = '#e8e8e8';
    pen.font = '120px sans-serif';
    pen.textAlign = 'center';
    pen.fillText(words, 640, 400);
    const { data } = pen.getImageData(0, 0, 1280, 720);
    return Array.from(data.filter((_, at) => at % 4 === 0));
  }, timecode);
  return Uint8Array.from(greys);
}

test('the camera’s display is scanned, a PDF script is added, and the notes leave as markers', async () => {
  const args = cameraShowing(1280, await drawnDisplay('10:20:30:12'));
  const context = await device({
    viewport: PHONE,
    data,
    args,
    permissions: ['camera'],
    serviceWorker: true,
  });
  const page = await openApp(context);
  await page.waitForFunction(() => navigator.serviceWorker.controller?.state === 'activated');
  const elsewhere: string[] = [];
  context.on('request', request => {
    if (!request.url().startsWith(new URL(page.url()).origin)) elsewhere.push(request.url());
  });
  const press = (name: string): Promise<void> => page.getByRole('button', { name, exact: true }).click();
  const storedLog = async (): Promise<TimecodeLog | undefined> => (await stored(page)).logs?.[0];

  await goTo(page, 'tcnotes');
  await page.getByRole('button', { name: /^Harbour film/ }).click();
  await press('Sync');
  await press('📷 Use camera');
  await press('Scan');
  await page.getByText(/^Read 10:20:30:12 \(\d+% sure\)$/).waitFor();
  await press('Use this');
  await toasted(page, 'Synced to 10:20:30:12');
  await expect.poll(async () => (await storedLog())?.sync).toMatchObject({ frames: 930_762, how: 'camera' });

  await page.getByRole('tab', { name: 'Script' }).click();
  await press('📄 Add script');
  await page.getByLabel('Script file').setInputFiles('app/formats/scripts/fixtures/libreoffice.pdf');
  await press('Use this script');
  await page.locator('.sc-para').first().waitFor();
  expect((await storedLog())?.script?.name).toBe('libreoffice');

  await press('Export');
  const saved = page.waitForEvent('download');
  await press('Final Cut Pro markers (.fcpxml)');
  const file = await saved;
  expect(file.suggestedFilename()).toBe('Harbour_film_day_1_markers.fcpxml');
  expect(readFileSync(await file.path(), 'utf8')).toContain('<marker start="9000000/2500s"');
  expect(elsewhere).toEqual([]);
});
