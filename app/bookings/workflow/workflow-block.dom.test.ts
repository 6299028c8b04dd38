import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { byId, replace, subscribe, update, upsert } from '../../core/store/database';
import { blank, type Booking } from '../../core/store/model';
import { afterPaint, redrawKeeping } from '../../core/ui/redraw';
import type { Actions } from './checklist-view';
import { itemsFor, templateFor } from './checklists';
import { STAGES, type Stage } from './stages';
import { setChecks } from './ticks';
import { workflowBlock } from './workflow-block';

const stored = (): Booking => byId('bookings', 'b')!;
const tick = (stage: Stage): unknown =>
  setChecks(
    stored(),
    itemsFor(stored(), stage).map(({ id }) => id),
    true,
  );
const ask = vi.spyOn(window, 'confirm');
const shots = vi.fn();
let actions: Actions;
let stop: () => void;

/** The booking's page, drawn again after every change. */
const draw = (): void =>
  redrawKeeping(document.body, () =>
    document.body.replaceChildren(...[workflowBlock(stored(), actions)].filter(block => !!block)),
  );

beforeEach(() => {
  replace(blank());
  actions = { shots };
  ask.mockReset();
  upsert('bookings', { id: 'b', date: '2026-05-04', type: 'other', status: 'Shot' });
  draw();
  stop = subscribe(draw);
});
afterEach(() => {
  stop();
  document.body.replaceChildren();
});

const tab = (name: string) => page.getByRole('tab', { name });
const box = (name: string) => page.getByRole('checkbox', { name, exact: true });

test('the strip shows where the project stands, and moves it back and forth', async () => {
  await expect.element(tab('✓ Prepped')).toHaveAttribute('aria-selected', 'false');
  await expect.element(tab('5 Shot')).toHaveAttribute('title', 'Shot: 0/5');
  await tab('Delivered').click();
  expect(stored().status).toBe('Delivered');
  await expect.element(page.getByRole('heading')).toHaveTextContent('Workflow · Post-production');
  await tab('Enquiry').click();
  expect(stored().status).toBe('Enquiry');
  await expect.element(tab('1 Enquiry')).toHaveFocus();
});

test('a line is ticked, opens its tool, and the whole stage moves on', async () => {
  await box('Hours logged').click();
  await expect.element(box('Hours logged')).toBeChecked();
  await page.getByRole('button', { name: 'Open: Shot list covered' }).click();
  expect(shots).toHaveBeenCalledOnce();
  expect(page.getByRole('button', { name: 'Open: Hours logged' }).query()).toBeNull();

  const whole = box('Tick every item in Shot');
  expect(whole.element()).toHaveProperty('indeterminate', true);
  await whole.click();
  await expect.element(page.getByText('Shot · 5/5')).toBeVisible();
  await page.getByRole('button', { name: 'Next: In post →' }).click();
  expect(stored().status).toBe('In post');
  await expect.element(tab('In post')).toHaveFocus();
  expect(ask).not.toHaveBeenCalled();
});

test('an own line is added by Enter, and what is half typed outlives a tick elsewhere', async () => {
  const add = page.getByRole('textbox', { name: 'New checklist item' }).first();
  await add.fill('  Return the crane  ');
  await userEvent.keyboard('{Enter}');
  await expect.element(box('Return the crane')).toBeVisible();
  await expect.element(add).toHaveValue('');
  await expect.element(add).toHaveFocus();

  await add.fill('Thank the');
  await box('Hours logged').click();
  await expect.element(add).toHaveValue('Thank the');
  await add.fill('');

  await page.getByRole('button', { name: 'Remove item' }).click();
  expect(stored().extraChecks).toEqual([]);
});

test('the open folds stay open through every change', async () => {
  await page.getByText('All stages').click();
  await page.getByText('Quoted 0/4').click();
  await box('Terms and contract sent').click();
  await expect.element(page.getByText('Quoted 1/4')).toBeVisible();
  await expect.element(box('Terms and contract sent')).toBeVisible();
});

test('a complete project is offered to the archive once, and again after a change of stage', async () => {
  for (const stage of STAGES) if (stage !== 'Shot') tick(stage);
  ask.mockReturnValue(false);
  await box('Tick every item in Shot').click();
  await expect.poll(() => stored().archiveAsked).toBeGreaterThan(0);
  await box('Hours logged').click();
  await box('Hours logged').click();
  await expect.poll(() => itemsFor(stored(), 'Shot').every(({ done }) => done)).toBe(true);
  // An offer would come once the tick is drawn, and by then must not meet the next stage.
  await afterPaint();

  ask.mockReturnValue(true);
  await tab('Delivered').click();
  await box('Paid').click();
  await box('Paid').click();
  await expect.poll(() => stored().status).toBe('Archived');
  expect(ask).toHaveBeenCalledTimes(2);
});

test('a cancelled booking has no stages, and a status from elsewhere stands at the first', async () => {
  expect(workflowBlock({ ...stored(), status: 'Cancelled' })).toBeNull();
  update(db => Object.assign(db.bookings[0]!, { status: 'On hold' }));
  await expect.element(tab('1 Enquiry')).toHaveAttribute('aria-selected', 'true');
});

test('a stage without lines has no box for the whole of it, and no way on but the strip', () => {
  update(db => (db.templates.other = { Shot: [] }));
  expect(templateFor('other').Shot).toEqual([]);
  expect(page.getByRole('checkbox', { name: 'Tick every item in Shot' }).query()).toBeNull();
  expect(page.getByRole('button', { name: /^Next/ }).query()).toBeNull();
});
