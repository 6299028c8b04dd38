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

const stored = (): Booking => byId('bookings', 'b')!;
const root = h('div');
const crew = [
  { id: 'ana', name: 'Ana Ruiz', role: 'Gaffer', phone: '020', email: 'ana@ruiz.example' },
  { id: 'sam', name: 'Sam' },
];
const blocks = [hiresBlock, rentalsBlock, shotRows, mediaBlock, deliverablesBlock, licencesBlock];
const draw = (): void =>
  redrawKeeping(root, () =>
    root.replaceChildren(
      ...crew.map(person => crewRow(stored(), person)),
      blockCard(blocks.map(block => block(stored()))),
    ),
  );
let stop: () => void;

beforeEach(() => {
  replace(blank());
  upsert('bookings', { id: 'b', title: 'Pier', date: '2026-03-02', endDate: '2026-03-04' });
  document.body.append(root);
  draw();
  stop = subscribe(draw);
});
afterEach(() => {
  stop();
  document.body.replaceChildren();
});

const button = (name: string | RegExp) => page.getByRole('button', { name });
const box = (name: string) => page.getByRole('checkbox', { name, exact: true });
const field = (name: string) => page.getByRole('dialog').getByLabelText(name);
const save = () => button('Save').click();

test('asking someone marks them asked, and takes no answer back', async () => {
  // The link itself would leave for the messaging app.
  const stay = (event: Event): void => event.preventDefault();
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

test('a call time is saved when its box is left, and the next box keeps the focus', async () => {
  await page.getByLabelText('Ana Ruiz call time').fill('07:30');
  expect(stored().crewCall).toBeUndefined();
  await page.getByLabelText('Sam call time').click();
  await expect.poll(() => stored().crewCall).toEqual({ ana: '07:30' });
  await expect.element(page.getByLabelText('Sam call time')).toHaveFocus();
});

test('someone is hired for every shoot day, and leaves nothing behind when they are taken off', async () => {
  await button('+ Hire someone').click();
  await expect.element(field('Days')).toHaveValue(3);
  await field('Name').fill('Ren Ito');
  await field('Rate').fill('450.5');
  await save();
  await expect.element(page.getByText('$450.50/day · 3 days')).toBeVisible();

  const { id } = stored().hires![0]!;
  await page.getByLabelText('Ren Ito status').selectOptions('Declined');
  await button('✎ Edit').click();
  window.confirm = () => true;
  await button('Delete').click();
  expect(id).toBeTruthy();
  await expect.poll(stored).toMatchObject({ hires: [], crewStatus: {} });
});

test('a rate typed before rates had a unit is read, and what more it said is kept', async () => {
  changeRecord('bookings', 'b', booking => {
    booking.hires = [{ id: 'h', name: 'Ren', rate: '$500/day, OT $60/hr' }];
  });
  await button('✎ Edit').click();
  await expect.element(field('Rate')).toHaveValue(500);
  await save();
  expect(stored().hires).toMatchObject([
    { id: 'h', rate: 500, rateUnit: 'day', notes: 'Rate as typed: $500/day, OT $60/hr' },
  ]);
});

test('a line saved while others changed it keeps their change, and one they deleted is added again', async () => {
  changeRecord('bookings', 'b', booking => {
    booking.deliverables = [{ id: 'd', name: 'Film', status: 'Planned', shared: true }];
  });
  const rename = async (name: string, meanwhile: (booking: Draft<Booking>) => void): Promise<void> => {
    await button(/Film/).click();
    await field('Deliverable').fill(name);
    changeRecord('bookings', 'b', meanwhile);
    await save();
  };
  await rename('Film, long', ({ deliverables }) => void (deliverables![0]!.due = '2030-01-01'));
  expect(stored().deliverables).toMatchObject([
    { id: 'd', name: 'Film, long', due: '2030-01-01', shared: true },
  ]);
  await rename('Film, short', booking => void (booking.deliverables = []));
  expect(stored().deliverables).toMatchObject([
    { id: expect.not.stringMatching(/^d$/), name: 'Film, short' },
  ]);
});

test('a rental kept among the people moves to its own list at the first change', async () => {
  // As a copy made by an older version holds it.
  Object.assign(stored(), { hires: [{ id: 'crane', item: 'Crane', cost: 0 }] });
  draw();
  await expect.element(page.getByText('Hires (0)')).toBeVisible();
  await expect.element(page.getByText('$0')).toBeVisible();
  await button('+ Add rented item').click();
  await expect.element(field('Pick up')).toHaveValue('2026-03-02');
  await field('Item').fill('Lens');
  await save();
  expect(stored()).toMatchObject({ hires: [], rentals: [{ id: 'crane' }, { item: 'Lens', booked: 'no' }] });
});

test('shots are added a line each, ticked and removed', async () => {
  const add = page.getByLabelText('New shot');
  await add.fill('Pier\n\n  Ropes \nGulls');
  await userEvent.keyboard('{Enter}');
  expect(stored().shots?.map(({ text }) => text)).toEqual(['Pier', 'Ropes', 'Gulls']);
  await expect.element(add).toHaveValue('');
  await box('Ropes').click();
  await expect.element(page.getByText('Shot list · 1/3')).toBeVisible();
  await button('Remove shot').nth(1).dblClick();
  expect(stored().shots?.map(({ text }) => text)).toEqual(['Pier', 'Gulls']);
  await expect.element(box('Gulls')).toHaveFocus();
});

test('a card is cleared only once it is on two drives', async () => {
  await page.getByLabelText('New card').fill(' A001 ');
  await button('Add card').click();
  const cleared = box('A001: Card cleared');
  await box('A001: Drive 1').click();
  await expect.element(cleared).toBeDisabled();
  await cleared.click({ force: true });
  await expect.element(page.getByRole('status')).toHaveTextContent('Two copies first');
  await box('A001: Drive 2').click();
  await cleared.click();
  await box('A001: Drive 1').click();
  await expect.element(cleared).toBeDisabled();
  await expect.element(cleared).toBeChecked();
  expect(stored().media).toMatchObject([{ label: 'A001', d1: false, d2: true, clr: true }]);
});
