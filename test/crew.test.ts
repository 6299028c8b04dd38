import { expect, test } from 'vitest';
import { device, goTo, openApp, PHONE, stored, tabTo } from './app';

test('someone joins the crew with a role that the list lacks, by keyboard alone', async () => {
  const page = await openApp(await device());
  await goTo(page, 'crew');
  const { keyboard } = page;
  const focused = page.locator(':focus');
  const form = page.getByRole('dialog', { name: 'Add trusted crew' });
  const menu = page.getByRole('dialog', { name: 'Choose a role' });

  await tabTo(page, page.getByRole('button', { name: 'Add crew member' }));
  await keyboard.press('Enter');
  await form.getByLabel('Name').and(focused).waitFor();
  await keyboard.type('Jo Lindqvist');
  await tabTo(page, form.getByRole('button', { name: 'Role: none chosen' }));
  await keyboard.press('Enter');
  await menu.getByText('Producing').waitFor();
  await keyboard.type('jib  assistant');
  await keyboard.press('Enter');
  await form.getByRole('button', { name: 'Role: jib assistant' }).and(focused).waitFor();
  expect((await stored(page)).myRoles ?? []).toEqual([]);

  await tabTo(page, form.getByLabel('Rate'));
  await keyboard.type('450');
  await keyboard.press('Enter');
  await page.getByText('jib assistant · $450/day').waitFor();
  expect(await stored(page)).toMatchObject({
    crew: [{ name: 'Jo Lindqvist', role: 'jib assistant', rate: 450, rateUnit: 'day' }],
    myRoles: [{ name: 'jib assistant' }],
  });

  await tabTo(page, page.getByRole('button', { name: 'Edit Jo Lindqvist' }));
  await keyboard.press('Enter');
  await tabTo(page, page.getByRole('button', { name: 'Role: jib assistant' }));
  await keyboard.press('Enter');
  await menu.getByRole('button', { name: 'jib assistant In use' }).and(focused).waitFor();
});

test('a phone moves the kinds of role sideways, and leaves them there', async () => {
  const roles = ['Producer', 'DOP', 'Gaffer', 'Grip', 'Boom Operator', 'Editor', ''];
  const crew = roles.map((role, place) => ({ id: `p${place}`, name: `Person ${place}`, role }));
  const page = await openApp(await device({ viewport: PHONE, data: { crew } }));
  await goTo(page, 'crew');
  const last = page.getByRole('button', { name: 'No role' });
  await last.tap();
  await page.getByText('Person 6').waitFor();
  expect(await page.locator('.crew-card').count()).toBe(1);
  const { x = 0, width = 0 } = (await last.boundingBox()) ?? {};
  expect(x + width).toBeLessThanOrEqual(PHONE.width);
});

test('the role picker stays usable on a small phone with the largest text', async () => {
  const data = { crew: [{ id: 'a', name: 'Jo', role: 'Sound Recordist' }] };
  const context = await device({ viewport: { width: 320, height: 700 }, data });
  await context.addInitScript(() => localStorage.setItem('huvo-prefs', JSON.stringify({ text: 'xlarge' })));
  const page = await openApp(context);
  await goTo(page, 'crew');
  await page.getByRole('button', { name: 'Edit Jo' }).click();
  await page.getByRole('button', { name: /^Role:/ }).click();
  for (const part of ['.role-now > p', '.role-groups .fold-words', '#typed-role'])
    expect((await page.locator(part).first().boundingBox())?.width, part).toBeGreaterThan(160);
});
