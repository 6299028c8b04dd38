/*
 * Takes bookings through their forms and dialogs and checks what ends up in storage. The first
 * test uses the keyboard alone; the others open the same booking in two windows of one context.
 * There the first window starts an edit or raises a question, the second saves a client name, and
 * then the first finishes. The stored booking must hold both changes, so neither window may write
 * back the whole booking as it first read it.
 */
import { expect, test } from 'vitest';
import { addDays, todayISO } from '../app/core/base/dates';
import { STAGES } from '../app/bookings/workflow/stages';
import { device, openApp, PHONE, stored, tabTo } from './app';
import { toasted } from './toasts';

const TODAY = todayISO();
const [TOMORROW, NEXT_DAY] = [addDays(TODAY, 1), addDays(TODAY, 2)];
/**
 * Builds the seed and the expected result alike, so the date is the one thing that can differ
 * between them.
 */
const callSheet = (date: string): object => ({ schedule: [{ id: 'line', date, item: 'Load in' }] });

test('a booking is made and deleted by keyboard alone', async () => {
  const page = await openApp(await device());
  const { keyboard } = page;
  const focused = page.locator(':focus');
  const form = page.getByRole('dialog');

  await tabTo(page, page.getByRole('button', { name: '+ New' }));
  await keyboard.press('Enter');
  // Typing goes to whatever has the focus, so the test waits until the field is both present and
  // focused. Keys sent earlier would be lost.
  await form.getByLabel('Project').and(focused).waitFor();
  await keyboard.type('Harbour film');
  await keyboard.press('Enter');
  await page.getByRole('heading', { name: 'Harbour film' }).waitFor();
  // Only the title was typed; the date, status and type are the defaults of a new booking.
  expect((await stored(page)).bookings).toMatchObject([
    { title: 'Harbour film', date: TODAY, status: 'Enquiry', type: 'brand', updatedAt: expect.any(Number) },
  ]);

  await tabTo(page, page.getByRole('button', { name: 'Edit', exact: true }));
  await keyboard.press('Enter');
  await form.getByLabel('Project').and(focused).waitFor();
  await tabTo(page, form.getByRole('button', { name: 'Delete' }));
  // The listener must be in place before Enter, because Playwright dismisses a dialog that nobody
  // handles, and the booking would stay.
  page.once('dialog', question => question.accept());
  await keyboard.press('Enter');
  await page.getByText('No bookings on this day.').waitFor();
  expect((await stored(page)).bookings).toEqual([]);
});

test('moving a booking keeps what another window did to it meanwhile', async () => {
  const context = await device({
    viewport: PHONE,
    data: {
      bookings: [
        {
          id: 'b',
          title: 'Film',
          type: 'other',
          status: 'Confirmed',
          date: TODAY,
          endDate: TOMORROW,
          callSheet: callSheet(TODAY),
        },
      ],
    },
  });
  const page = await openApp(context);
  await page.getByRole('button', { name: 'Film' }).tap();
  await page.getByRole('button', { name: 'Edit', exact: true }).tap();
  const form = page.getByRole('dialog');
  // Makes the range invalid, with the start on tomorrow and the end on today. Save must then
  // refuse and leave the form open for the correction to the day after tomorrow.
  await form.getByLabel('End date').fill(TODAY);
  await form.getByLabel('Start date').fill(TOMORROW);
  await form.getByRole('button', { name: 'Save' }).tap();
  await form.waitFor(); // it ends before it starts
  await form.getByLabel('End date').fill(NEXT_DAY);

  const other = await openApp(context);
  await other.getByRole('button', { name: 'Film' }).tap();
  await other.getByRole('button', { name: 'Edit', exact: true }).tap();
  const theirs = other.getByRole('dialog');
  await theirs.getByLabel('Client').fill('Acme');
  await theirs.getByRole('button', { name: 'Save' }).tap();
  // The form closes once the other save is through, which fixes the order: the client is stored
  // before the first window saves its older form.
  await theirs.waitFor({ state: 'detached' });

  await page.bringToFront();
  await form.getByRole('button', { name: 'Save' }).tap();
  await form.waitFor({ state: 'detached' });
  // The first form was opened before the client was entered, so its own client field is still
  // empty and must not overwrite the name. The line of the call sheet moves by one day along with
  // the start date.
  expect((await stored(page)).bookings).toMatchObject([
    { client: 'Acme', date: TOMORROW, endDate: NEXT_DAY, callSheet: callSheet(TOMORROW) },
  ]);
});

test('archiving a finished project keeps what another window did while the question stood', async () => {
  // Each stage gets an empty checklist except Enquiry, whose entry comes later in the object and
  // so wins. The one tick on "Brief" therefore completes the whole project and brings up the
  // question about archiving.
  const context = await device({
    data: {
      templates: { other: { ...Object.fromEntries(STAGES.map(stage => [stage, []])), Enquiry: ['Brief'] } },
      bookings: [{ id: 'b', title: 'Film', type: 'other', status: 'Enquiry', date: TOMORROW }],
    },
  });
  const page = await openApp(context);
  await page.getByRole('button', { name: 'Film' }).last().click();
  await page.getByText('Workflow, budget, quote & invoice').click();
  const other = await openApp(context);
  await other.getByRole('button', { name: 'Film' }).last().click();
  await other.getByRole('button', { name: 'Edit', exact: true }).click();
  const theirs = other.getByRole('dialog');
  // The client is typed but not yet saved. Saving waits until the question stands in the first
  // window, which is the moment under test.
  await theirs.getByLabel('Client').fill('Acme');

  const asked = page.waitForEvent('dialog');
  // Don't await the click yet: the dialog can open during it, and blocks it until it is answered.
  const ticked = page.getByRole('checkbox', { name: 'Brief', exact: true }).click();
  const question = await asked;
  await theirs.getByRole('button', { name: 'Save' }).click();
  await theirs.waitFor({ state: 'detached' });
  await question.accept();
  await ticked;
  await toasted(page, 'Project archived');
  expect((await stored(page)).bookings).toMatchObject([{ client: 'Acme', status: 'Archived' }]);
});

test('deleting a line of a booking keeps what another window did while the question stood', async () => {
  const context = await device({
    data: { bookings: [{ id: 'b', title: 'Film', date: TOMORROW, hires: [{ id: 'h', name: 'Ren' }] }] },
  });
  const page = await openApp(context);
  await page.getByRole('button', { name: 'Film' }).last().click();
  // The comma tells the buttons apart: those of single lines have names that begin with "Edit, ",
  // while the booking's own button is just "Edit".
  await page.getByRole('button', { name: /^Edit, / }).click();
  const other = await openApp(context);
  await other.getByRole('button', { name: 'Film' }).last().click();
  await other.getByRole('button', { name: 'Edit', exact: true }).click();
  const theirs = other.getByRole('dialog');
  await theirs.getByLabel('Client').fill('Acme');

  const asked = page.waitForEvent('dialog');
  // Left unawaited for the same reason as the tick above: the click can't finish until the
  // question is answered.
  const pressed = page.getByRole('button', { name: 'Delete' }).click();
  const question = await asked;
  await theirs.getByRole('button', { name: 'Save' }).click();
  await theirs.waitFor({ state: 'detached' });
  await question.accept();
  await pressed;
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  // The empty list matches only if the hire is really gone, so this checks the deletion and the
  // other window's client together.
  expect((await stored(page)).bookings).toMatchObject([{ client: 'Acme', hires: [] }]);
});
