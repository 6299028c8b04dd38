/*
 * Takes one insurance policy through its whole life, from the warning about too little cover to an
 * empty list, using only the keyboard in the first window. A second window of the same context
 * shares its storage and saves a change while the first still has its form open with an unsaved
 * sum. The checks look at both windows and at the stored data, so an edit that is shown but not
 * merged would fail.
 */
import { expect, test } from 'vitest';
import { device, goTo, openApp, stored, tabTo } from './app';

test('a policy is added, edited in two windows at once and deleted, by keyboard alone', async () => {
  // Two cameras at 4000 make 8000 of kit, so a cover of 5000 brings the warning and the later 9000
  // removes it.
  const context = await device({ data: { gear: [{ id: 'cam', name: 'Camera', value: 4000, qty: 2 }] } });
  const page = await openApp(context);
  await goTo(page, 'insurance');
  const { keyboard } = page;
  const focused = page.locator(':focus');
  const form = page.getByRole('dialog');

  await tabTo(page, page.getByRole('button', { name: 'Add a policy' }));
  await keyboard.press('Enter');
  await form.getByLabel('Type of cover').and(focused).waitFor();
  await keyboard.type('Equipment');
  await keyboard.press('Enter');
  await form.getByLabel('Provider / broker').and(focused).waitFor();
  await keyboard.type('Harbour Mutual');
  await tabTo(page, form.getByLabel('Sum insured / limit'));
  await keyboard.type('5000');
  await keyboard.press('Enter');
  await page
    .getByText('⚠ Active equipment cover ($5,000) is below the value of logged kit ($8,000).')
    .waitFor();

  const edit = page.getByRole('button', { name: 'Edit policy' });
  await tabTo(page, edit);
  await keyboard.press('Enter');
  await tabTo(page, form.getByLabel('Sum insured / limit'));
  await keyboard.type('9000');

  const other = await openApp(context);
  await other.getByRole('button', { name: 'Edit policy' }).click();
  await other.getByLabel('Claims line').fill('+44 20 7946 0000');
  await other.getByRole('button', { name: 'Save' }).click();
  // Seeing the link here proves that the other window's save has arrived before this form is
  // submitted. It lies outside the open form, which can hide it from the accessibility tree.
  await page.getByRole('link', { name: '🚨 Claims', includeHidden: true }).waitFor();

  await page.bringToFront();
  await keyboard.press('Enter');
  await other.getByText('$9,000').waitFor();
  expect((await stored(page)).insurance).toMatchObject([
    { type: 'Equipment', provider: 'Harbour Mutual', cover: 9000, claims: '+44 20 7946 0000' },
  ]);
  expect(await page.locator('.warn').count()).toBe(0);

  // Saving must return the focus to the button that opened the form, so that Enter alone opens it
  // again.
  await edit.and(focused).waitFor();
  await keyboard.press('Enter');
  await tabTo(page, form.getByRole('button', { name: 'Delete' }));
  // The handler has to be there before the key press, because Playwright dismisses a dialog that
  // nobody listens for.
  page.once('dialog', question => question.accept());
  await keyboard.press('Enter');
  await page.getByRole('button', { name: '+ Add' }).waitFor();
  await other.getByRole('button', { name: 'Add a policy' }).waitFor();
  expect((await stored(page)).insurance).toEqual([]);
});
