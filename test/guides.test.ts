/*
 * Follows the guides and the course from where a user opens them to the practice data they create.
 * Both tests compare the screen with what is stored, because practice data must not pile up,
 * replace unsaved work without asking, or stay behind after the course. In the course, stepping
 * through the cards also changes the practice job, in both directions.
 */
import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import { device, goTo, openApp, PHONE, stored } from './app';

test('the guides lead to a practice job and a practice log, and never cost a half-filled form', async () => {
  const page = await openApp(await device({ viewport: PHONE }));
  // Dialogs can lie on top of each other and share button names. The last match in the document is
  // taken as the one in front.
  const press = (name: string | RegExp): Promise<void> =>
    page.getByRole('button', { name, exact: true }).last().click();
  const sheet = (title: string): Locator => page.getByRole('dialog', { name: title, exact: true });

  await press('+ New');
  const title = page.getByRole('dialog').getByLabel('Project');
  await title.fill('Harbour film');
  const openGuide = async (): Promise<void> => {
    await press('Tutorial for this');
    await press('📖 Quotes & invoices guide');
    await press('📐 Open the practice job');
  };
  await openGuide();
  await press('Back to the form');
  // Going back must close the guide and leave the form as the one open dialog, with its text
  // untouched.
  expect(await title.inputValue()).toBe('Harbour film');
  expect(await page.getByRole('dialog').count()).toBe(1);
  await openGuide();
  await press('Close it and carry on');
  await page.getByRole('heading', { name: 'Practice job (delete when done)' }).waitFor();
  // The list holds the practice job alone: the half-filled form was given up and not saved as a
  // booking.
  expect((await stored(page)).bookings).toMatchObject([{ id: 'practice-booking', practice: true }]);

  await page.locator('#bk-work > summary').click();
  await page.locator('#bk-money').getByRole('button', { name: 'Create' }).first().click();
  await press('🎓 New to quoting? Start here');
  const text = sheet('Quotes & invoices guide').locator('.sheet-body');
  await text.waitFor();
  await page.keyboard.press('PageDown');
  // The key scrolls the guide without a click into it first, so the guide must have taken the
  // focus when it opened.
  await expect.poll(() => text.evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(0);
  await page.keyboard.press('Escape');

  // The second round starts from the list of logs and must open the existing practice log, not
  // create another.
  for (let time = 0; time < 2; time++) {
    await goTo(page, 'tcnotes');
    if (time) await press(/Logs/);
    await press('📖 Guide');
    await press('🧪 Open the practice log');
    await page.getByRole('heading', { name: 'Practice log (delete when done)' }).waitFor();
  }
  expect((await stored(page)).logs).toHaveLength(1);
});

test('the course on quotes and invoices can be turned back, and cleans up after itself', async () => {
  const page = await openApp(await device());
  const press = (name: string): Promise<void> => page.getByRole('button', { name }).click();
  /** Turns the cards with an arrow key, and returns their titles up to the wanted one. */
  async function turn(key: string, wanted: string): Promise<string[]> {
    const titles: string[] = [];
    // The list starts empty, so at least one key is pressed even if the wanted card is already
    // showing.
    while (titles.at(-1) !== wanted) {
      const from = await page.locator('#tourTitle').textContent();
      await page.keyboard.press(key);
      // Waits for a card that is no longer busy and has a new title. A key pressed during the
      // change could get lost, or the old title be counted twice.
      const card = await page.waitForFunction(
        from => {
          const title = document.querySelector('.tour-card:not([aria-busy]) h2')?.textContent;
          return title !== from && title;
        },
        from,
        { polling: 10 },
      );
      titles.push(String(await card.jsonValue()));
    }
    return titles;
  }

  await goTo(page, 'tcnotes');
  await press('📖 Guide');
  await press('Tutorial for this');
  await press('Quotes & invoices, start to finish');
  await page.locator('#tourTitle').waitFor();
  await turn('ArrowRight', 'Now the invoice');
  expect((await stored(page)).bookings?.[0]?.quote?.status).toBe('Accepted');
  expect(await turn('ArrowLeft', 'Sent, then accepted')).toEqual([
    'The client’s link',
    'Sent, then accepted',
  ]);
  // Turning back also takes back what the later card did: the quote goes from Accepted to Sent.
  expect((await stored(page)).bookings?.[0]?.quote?.status).toBe('Sent');
  await turn('ArrowRight', 'Tidy up');
  // The accepting card was passed twice, yet there is one job with one payment, so repeating a
  // step adds nothing.
  expect((await stored(page)).bookings).toMatchObject([
    { quote: { status: 'Accepted' }, invoice: { status: 'Sent', payments: [{ note: 'Practice payment' }] } },
  ]);
  await press('🗑 Remove the practice job');
  await page.getByText('The practice job has been removed.').waitFor();
  expect((await stored(page)).bookings).toEqual([]);
});
