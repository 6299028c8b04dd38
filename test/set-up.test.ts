/** Someone new is shown round by the set-up walkthrough, and uses every control on its cards. */
import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import { pack } from '../app/formats/packed-link';
import { choosePin, device, openApp, pastLock, PHONE, stored } from './app';
import { Google, GOOGLE_CLIENT } from './stand-ins/google';
import { Microsoft, MICROSOFT_CLIENT } from './stand-ins/microsoft';
import { Network } from './stand-ins/network';
import { routeThrough } from './stand-ins/playwright';
import { toasted } from './toasts';

const card = (page: Page, title: string): Locator => page.getByRole('dialog', { name: title, exact: true });
const press = (page: Page, name: string): Promise<void> =>
  page.locator('.tour').getByRole('button', { name, exact: true }).click();

/** Reads the cards up to one, with Next. */
async function readTo(page: Page, title: string): Promise<void> {
  while (!(await card(page, title).count())) {
    const shown = await page.locator('#tourTitle').textContent();
    await press(page, 'Next');
    await page
      .locator('#tourTitle')
      .filter({ hasNotText: shown ?? '' })
      .waitFor();
  }
}

test('the set-up takes the profile, links a calendar across its sign-in page, and removes its samples', async () => {
  const context = await device({ viewport: PHONE, agreed: false });
  await context.addInitScript(id => localStorage.setItem('huvo-own-microsoft', id), MICROSOFT_CLIENT);
  await context.addInitScript(id => localStorage.setItem('huvo-own-google', id), GOOGLE_CLIENT);
  await routeThrough(context, new Network(new Google(), new Microsoft()));
  const link = await pack({ kind: 'contact', name: 'Dele Akinbode' });
  const page = await openApp(context, `#add=${link}`);
  await page.getByRole('checkbox').check();
  await page.getByRole('button', { name: 'Agree and continue' }).click();
  await choosePin(page);

  await card(page, 'Welcome to Zarn').waitFor();
  await press(page, 'Next');
  await card(page, 'Your PIN').getByText('locked with the PIN you just set').waitFor();
  await readTo(page, 'You');
  await page.getByLabel('Full name').fill(' Mara Voss ');
  await page.keyboard.press('Enter');
  await card(page, 'How clients reach you').waitFor();
  await page.getByLabel('Phone').fill('07700 900001');
  await press(page, 'Back');
  await card(page, 'You').waitFor();
  expect(await page.getByLabel('Full name').inputValue()).toBe('Mara Voss');
  await press(page, 'Next');
  // Going back saved nothing.
  expect(await page.getByLabel('Phone').inputValue()).toBe('');
  await page.getByLabel('Email').fill('mara@example.com');

  await readTo(page, 'Your calendar');
  await press(page, 'Connect Outlook / Microsoft 365');
  await page.getByRole('link', { name: 'Allow' }).click();
  await pastLock(page);
  // The walkthrough comes back to the card that the sign-in left.
  await card(page, 'Your calendar').getByText('Outlook / Microsoft 365 is connected').waitFor();

  await readTo(page, 'Keep the samples?');
  expect((await stored(page)).crew?.map(({ name }) => name)).toEqual(['Sample talent', 'Sample crew member']);
  await press(page, '🗑 Remove the samples');
  await toasted(page, 'Samples removed');
  await card(page, 'Keep the samples?').getByText('The samples have been removed.').waitFor();
  expect(await page.locator('.link-preview').count()).toBe(0);
  await press(page, 'Done');

  // The link that led here was waiting.
  await page.locator('.link-preview').getByText('Dele Akinbode').waitFor();
  const { crew, profile } = await stored(page);
  expect([crew, profile]).toMatchObject([[], { name: 'Mara Voss', email: 'mara@example.com' }]);
  await page.reload();
  await pastLock(page);
  expect(await page.evaluate(() => localStorage.getItem('huvo-tour'))).toBe('done');
});
