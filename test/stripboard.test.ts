import { expect, test } from 'vitest';
import { device, openApp, tabTo } from './app';

test('a shot list from a spreadsheet fills the shots and the board', async () => {
  const date = new Date().toLocaleDateString('sv');
  const page = await openApp(
    await device({ data: { bookings: [{ id: 'b', title: 'Harbour film', date }] } }),
  );
  await page.getByRole('button', { name: /^Harbour film/ }).click();
  const open = page.getByRole('button', { name: '⬆ Import shot list…' });
  await tabTo(page, open);
  await page.keyboard.press('Enter');
  await page.getByLabel('Shot list file').setInputFiles({
    name: 'shots.csv',
    mimeType: 'text/csv',
    buffer: Buffer.from(
      'Scene,Size,Description\r\nINT. CAF\u00c9 - NIGHT,Wide,"Ana,\r\nalone"\r\n',
      'latin1',
    ),
  });
  await page.getByText('Scene 1 · CAFÉ').waitFor();
  await page.getByLabel('Wide: Ana, alone').waitFor();
  await page.getByText('1 scene · 1/8 pages · 1 shooting day · 1 not scheduled yet').waitFor();
  await page.getByText('⚠ 1 scene came from the shot list').waitFor();
  expect(await open.evaluate(button => button === document.activeElement)).toBe(true);
});
