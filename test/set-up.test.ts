/** Someone new is shown round by the set-up walkthrough, and uses every control on its cards. */
import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import { pack } from '../app/formats/packed-link';
import { choosePin, device, goTo, openApp, pastLock, PHONE, stored } from './app';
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
  // The phone's Back goes one card back, as the card's own does.
  await page.goBack();
  await card(page, 'You').waitFor();
  expect(await page.getByLabel('Full name').inputValue()).toBe('Mara Voss');
  expect((await stored(page)).profile).toMatchObject({ phone: '' });
  await press(page, 'Back');
  await card(page, 'What is in the deck').waitFor();
  await page.goBack();
  await card(page, 'The Rolodex').waitFor();
  await readTo(page, 'You');
  await press(page, 'Next');
  expect(await page.getByLabel('Phone').inputValue()).toBe('07700 900001');
  await page.getByLabel('Phone').fill('');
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

test('the set-up waits until a new user has finished what they began', async () => {
  const context = await device({ viewport: PHONE, toured: false });
  // The user taps as soon as the page shows.
  await context.addInitScript(() =>
    new MutationObserver((_, observer) => {
      const add = [...document.querySelectorAll('button')].find(({ textContent }) => textContent === '+ New');
      if (!add || !window.huvoGo) return;
      observer.disconnect();
      add.click();
    }).observe(document, { childList: true, subtree: true }),
  );
  let load = (): void => {};
  await context.route(/\/booking-form-/, async route => {
    await new Promise<void>(resolve => (load = resolve));
    await route.continue();
  });
  const page = await openApp(context);
  const tour = page.locator('.tour');
  /** Longer than the set-up waits on a page that is left alone. */
  const stays = async (): Promise<void> => {
    await page.waitForTimeout(2000);
    expect(await tour.count()).toBe(0);
  };
  await page.getByText('Opening the booking form…').waitFor();
  await stays();
  load();
  const form = page.getByRole('dialog');
  await form.getByLabel('Project').fill('Harbour film');
  await stays();
  await form.getByRole('button', { name: 'Save' }).tap();
  await page.getByRole('heading', { name: 'Harbour film' }).waitFor();
  await stays();
  await goTo(page, 'crew');
  await card(page, 'Welcome to Zarn').waitFor();

  // On the first card, Back closes the set-up.
  await page.goBack();
  await tour.waitFor({ state: 'detached' });
  expect(await page.evaluate(() => window.huvoPage?.())).toBe('crew');
});
