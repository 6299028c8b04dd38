/*
 * Drives the blocks of a booking's lists in a real page: the tests press and type in the rendered
 * controls, then check the stored booking or what the page shows. They share one record with the
 * id `b` and one `root` element, which holds a row per crew member and a card with the blocks. A
 * store subscription redraws `root`, so a change made through the store shows up without an
 * explicit render. The store is reset before each test, so no test relies on what an earlier one
 * saved.
 */
import { button, checkbox, doubleClick, press } from '../../../test/dom';
import { blockCard } from '../../core/ui/block';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { h } from '../../core/base/element';
import { byId, changeRecord, replace, subscribe, upsert } from '../../core/store/database';
import { blank, type Booking, type Draft } from '../../core/store/model';
import { redrawKeeping } from '../../core/ui/redraw';
import { crewRow } from './crew-row';
import { deliverablesBlock } from './deliverables';
import { hiresBlock } from './hires';
import { licencesBlock } from './licences';
import { mediaBlock } from './media';
import { rentalsBlock } from './rentals';
import { shotRows } from './shots';

/**
 * Looks the record up anew on each call, so an assertion after a change doesn't read an outdated
 * reference. The `!` holds because `beforeEach` stores `b`.
 */
const stored = (): Booking => byId('bookings', 'b')!;
const root = h('div');
const crew = [
  { id: 'ana', name: 'Ana Ruiz', role: 'Gaffer', phone: '020', email: 'ana@ruiz.example' },
  { id: 'sam', name: 'Sam' },
];
const blocks = [hiresBlock, rentalsBlock, shotRows, mediaBlock, deliverablesBlock, licencesBlock];
const render = (): void =>
  redrawKeeping(root, () =>
    root.replaceChildren(
      ...crew.map(person => crewRow(stored(), person)),
      blockCard(blocks.map(block => block(stored()))),
    ),
  );
let stop: () => void;

beforeEach(() => {
  replace(blank());
  // The shoot runs from 2 to 4 March with both ends included, so the Days field of a new hire
  // starts at 3.
  upsert('bookings', {
    id: 'b',
    title: 'Pier',
    date: '2026-03-02',
    endDate: '2026-03-04',
    crew: crew.map(({ id }) => id),
  });
  document.body.append(root);
  render();
  stop = subscribe(render);
});
afterEach(() => {
  // Unsubscribing comes first: the next `replace(blank())` would otherwise run `render` while no
  // booking `b` is stored.
  stop();
  document.body.replaceChildren();
});

/**
 * Looks only inside the dialog, so the same label on the page behind it can't match.
 */
const field = (name: string) => page.getByRole('dialog').getByLabelText(name);
const save = () => press('Save');

test('asking someone marks them as asked, but never overwrites their answer', async () => {
  // Following the link would open the messaging app.
  const stay = (event: Event): void => event.preventDefault();
  // The listener sits on `root` because a redraw can replace the link itself, while `root` stays
  // and still receives the bubbling click.
  root.addEventListener('click', stay);
  const ask = page.getByRole('link', { name: '💬 Ask by text' });
  await ask.click();
  expect(stored().crewStatus).toEqual({ ana: 'asked' });
  await page.getByLabelText('Ana Ruiz status').selectOptions('Confirmed');
  await ask.click();
  expect(stored().crewStatus).toEqual({ ana: 'confirmed' });
  expect(root.querySelectorAll('a')).toHaveLength(3);
  root.removeEventListener('click', stay);
});

test('a call time is saved on blur, and the next input keeps the focus', async () => {
  await page.getByLabelText('Ana Ruiz call time').fill('07:30');
  expect(stored().crewCall).toBeUndefined();
  await page.getByLabelText('Sam call time').click();
  // Clicking Sam's input blurs Ana's, which saves and redraws. The focus therefore has to survive
  // a redraw that happens while it is moving.
  await expect.poll(() => stored().crewCall).toEqual({ ana: '07:30' });
  await expect.element(page.getByLabelText('Sam call time')).toHaveFocus();
});

test('a hire defaults to every shoot day, and deleting it also removes its status', async () => {
  await press('+ Hire someone');
  await expect.element(field('Days')).toHaveValue(3);
  await field('Name').fill('Ren Ito');
  await field('Rate').fill('450.5');
  await save();
  await expect.element(page.getByText('$450.50/day · 3 days')).toBeVisible();

  const { id } = stored().hires![0]!;
  await page.getByLabelText('Ren Ito status').selectOptions('Declined');
  await press(/^Edit/);
  window.confirm = () => true;
  await press('Delete');
  expect(id).toBeTruthy();
  await expect.poll(stored).toMatchObject({ hires: [], crewStatus: {} });
});

test('a legacy free-text rate is parsed, and the original text is kept in the notes', async () => {
  // The first amount and its unit become `rate` and `rateUnit`, here 500 and `day`. Those two
  // fields have no room for the overtime rate, so the notes keep the whole text.
  changeRecord('bookings', 'b', booking => {
    booking.hires = [{ id: 'h', name: 'Ren', rate: '$500/day, OT $60/hr' }];
  });
  await press(/^Edit/);
  await expect.element(field('Rate')).toHaveValue(500);
  await save();
  expect(stored().hires).toMatchObject([
    { id: 'h', rate: 500, rateUnit: 'day', notes: 'Rate as typed: $500/day, OT $60/hr' },
  ]);
});

test('saving a line keeps concurrent edits, and re-adds the line if it was deleted meanwhile', async () => {
  changeRecord('bookings', 'b', booking => {
    booking.deliverables = [{ id: 'd', name: 'Film', status: 'Planned', shared: true }];
  });
  // Changes the store between typing and saving, as a second editor would while the form is open.
  const rename = async (name: string, meanwhile: (booking: Draft<Booking>) => void): Promise<void> => {
    await press(/Film/);
    await field('Deliverable').fill(name);
    changeRecord('bookings', 'b', meanwhile);
    await save();
  };
  // The form opened before `due` was set, yet the date survives, because `lineForm` lays the
  // form's values over the line as it is stored at the time of saving.
  await rename('Film, long', ({ deliverables }) => void (deliverables![0]!.due = '2030-01-01'));
  expect(stored().deliverables).toMatchObject([
    { id: 'd', name: 'Film, long', due: '2030-01-01', shared: true },
  ]);
  // With the line gone, `lineForm` finds nothing to change and pushes the form's values under a
  // fresh `uid()`, so the id can't be `d` again.
  await rename('Film, short', booking => void (booking.deliverables = []));
  expect(stored().deliverables).toMatchObject([
    { id: expect.not.stringMatching(/^d$/), name: 'Film, short' },
  ]);
});

test('a legacy rental stored in hires moves to rentals at the first change', async () => {
  // Older bookings hold rentals in `hires`.
  Object.assign(stored(), { hires: [{ id: 'crane', item: 'Crane', cost: 0 }] });
  // `Object.assign` wrote to the record directly, not through `changeRecord`, so no subscriber ran
  // and the page has to be rendered by hand.
  render();
  await expect.element(page.getByText('Hires (0)')).toBeVisible();
  await expect.element(page.getByText('$0')).toBeVisible();
  await press('+ Add rented item');
  await expect.element(field('Pick up')).toHaveValue('2026-03-02');
  await field('Item').fill('Lens');
  await save();
  expect(stored()).toMatchObject({ hires: [], rentals: [{ id: 'crane' }, { item: 'Lens', booked: 'no' }] });
});

test('each typed line adds a shot, which can be ticked and removed', async () => {
  const add = page.getByRole('textbox', { name: 'New shot' });
  await add.fill('Pier\n\n  Ropes \nGulls');
  await userEvent.keyboard('{Enter}');
  expect(stored().shots?.map(({ text }) => text)).toEqual(['Pier', 'Ropes', 'Gulls']);
  await expect.element(add).toHaveValue('');
  await checkbox('Ropes').click();
  await expect.element(page.getByText('Shot list · 1/3')).toBeVisible();
  // Index 1 is Ropes. The double click must remove that row alone, although Gulls then moves up
  // into its place.
  await doubleClick(button(/^Remove shot/).nth(1));
  expect(stored().shots?.map(({ text }) => text)).toEqual(['Pier', 'Gulls']);
});

test('a card is cleared only once it is on two drives', async () => {
  await page.getByRole('textbox', { name: 'New card' }).fill(' A001 ');
  await press(/^Add card/);
  const cleared = checkbox('A001: Card cleared');
  await checkbox('A001: Drive 1').click();
  await expect.poll(() => stored().media).toMatchObject([{ d1: true }]);
  await expect.element(cleared).toBeDisabled();
  // A forced click skips the wait for an enabled box. It stands for a tap on the disabled one,
  // which has to explain itself with a toast.
  await cleared.click({ force: true });
  await expect.element(page.getByRole('status')).toHaveTextContent('Two copies first');
  await checkbox('A001: Drive 2').click();
  await cleared.click();
  // Unticking a drive afterwards locks the last step but doesn't undo it: `clr` stays true in the
  // store, and the box stays ticked.
  await checkbox('A001: Drive 1').click();
  await expect.element(cleared).toBeDisabled();
  await expect.element(cleared).toBeChecked();
  expect(stored().media).toMatchObject([{ label: 'A001', d1: false, d2: true, clr: true }]);
});
