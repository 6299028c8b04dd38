import { expect, test } from 'vitest';
import { choosePin, DESK, device, newWindow, openApp, PHONE, skipSetUp, tabTo } from './app';
import { serveSite } from './site';

test.each([
  ['a phone', PHONE],
  ['a desk', DESK],
])(
  'someone new reads the terms on %s, agrees, and turns through the sections by key',
  async (_, viewport) => {
    const context = await device({ viewport, agreed: false });
    await context.addInitScript(() => localStorage.setItem('huvo-prefs', '{"text":"xlarge"}'));
    const page = await openApp(context);
    const [terms] = await Promise.all([
      context.waitForEvent('page'),
      page.getByRole('link', { name: 'sections 13 to 16' }).click(),
    ]);
    await terms.getByRole('heading', { name: '13. No promises' }).waitFor();
    // The text can be there before its stylesheet.
    await terms.waitForLoadState();
    expect(await terms.evaluate(() => getComputedStyle(document.documentElement).fontSize)).toBe('22.08px');
    await terms.close();

    await tabTo(page, page.getByRole('checkbox'));
    await page.keyboard.press('Space');
    await page.keyboard.press('Enter');
    await choosePin(page);
    await skipSetUp(page);
    const drum = page.getByRole('tablist', { name: 'Sections' });
    await tabTo(page, drum.getByRole('tab', { selected: true }));
    const [first = '', ...others] = await drum.locator('.tab-name').allTextContents();
    for (const name of [...others, first]) {
      await page.keyboard.press('ArrowDown');
      await page.getByRole('region', { name, exact: true }).getByRole('heading', { level: 1 }).waitFor();
    }
  },
);

test('on a slow connection, the files are fetched together, and the page says that the app is opening', async () => {
  const site = await serveSite();
  const context = await device({ app: site.app, viewport: PHONE, agreed: false });
  const page = await newWindow(context);
  site.fault = path => path.endsWith('.js') && !path.startsWith('assets/');
  await page.goto(site.app, { waitUntil: 'commit' });
  await expect.poll(() => site.requests.some(path => /^assets\/.*\.js$/.test(path))).toBe(true);

  site.fault = path => path.includes('pin-setup');
  await page.reload();
  await page.getByRole('checkbox').check();
  await page.getByRole('button', { name: 'Agree and continue' }).click();
  await page.getByText('Opening Zarn…').waitFor();
});
