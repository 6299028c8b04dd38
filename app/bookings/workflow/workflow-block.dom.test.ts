/*
 * These browser tests render the workflow block into the page and operate it by role and name,
 * then check both the page and the stored booking. A store subscription renders the block again
 * after each change, so the tests also show that focus, typed text and open folds survive the
 * replacement of the elements. Every test starts with booking "b" at stage Shot with nothing
 * ticked. The archive offer runs after a paint and asks through `window.confirm`, which is
 * replaced by a spy, so the tests poll for its effects.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { checkbox } from '../../../test/dom';
import { byId, replace, subscribe, update, upsert } from '../../core/store/database';
import { blank, type Booking } from '../../core/store/model';
import { afterPaint, redrawKeeping } from '../../core/ui/redraw';
import type { ChecklistActions } from './checklist-view';
import { itemsFor, templateFor } from './checklists';
import { STAGES, type Stage } from './stages';
import { setChecks } from './ticks';
import { workflowBlock } from './workflow-block';

/**
 * Looks the booking up on every call, so that an assertion sees the state after the latest change.
 */
const stored = (): Booking => byId('bookings', 'b')!;
/**
 * Ticks all lines of a stage directly in the store, without going through the checkboxes.
 */
const tick = (stage: Stage): unknown =>
  setChecks(
    stored(),
    itemsFor(stored(), stage).map(({ id }) => id),
    true,
  );
/**
 * One spy serves all the tests, so its calls and answers are reset before each of them.
 */
const ask = vi.spyOn(window, 'confirm');
const shots = vi.fn();
let actions: ChecklistActions;
let stop: () => void;

/** Renders the block as the booking's page does after every change. */
const render = (): void =>
  redrawKeeping(document.body, () =>
    document.body.replaceChildren(...[workflowBlock(stored(), actions)].filter(block => !!block)),
  );

// `render` needs both the stored booking and `actions`, so these are set first. The subscription
// comes last, so preparing the store doesn't trigger a render. Replacing the whole store also
// drops templates that an earlier test changed.
beforeEach(() => {
  replace(blank());
  actions = { shots };
  ask.mockReset();
  upsert('bookings', { id: 'b', date: '2026-05-04', type: 'other', status: 'Shot' });
  render();
  stop = subscribe(render);
});
// Unsubscribing comes first, so that store changes made for the next test don't render this one's
// block again.
afterEach(() => {
  stop();
  document.body.replaceChildren();
});

/**
 * A string name matches part of the accessible name, so "Delivered" finds the tab whatever its
 * badge shows.
 */
const tab = (name: string) => page.getByRole('tab', { name });

test('the stage tabs show the current stage and move it in both directions', async () => {
  await expect.element(tab('✓ Prepped')).toHaveAttribute('aria-selected', 'false');
  // The badge is the stage's position counted from 1, while "0/5" is its progress. That both
  // contain a 5 is a coincidence.
  await expect.element(tab('5 Shot')).toHaveAttribute('title', 'Shot: 0/5');
  await tab('Delivered').click();
  expect(stored().status).toBe('Delivered');
  await expect.element(page.getByRole('heading')).toHaveTextContent('Workflow · Post-production');
  await tab('Enquiry').click();
  expect(stored().status).toBe('Enquiry');
  // The click rendered the strip again, so the focus has to be on the new tab element.
  await expect.element(tab('1 Enquiry')).toHaveFocus();
});

test('lines can be ticked and open their tools, and a complete stage offers the next one', async () => {
  await checkbox('Hours logged').click();
  await expect.element(checkbox('Hours logged')).toBeChecked();
  await page.getByRole('button', { name: 'Open: Shot list covered' }).click();
  expect(shots).toHaveBeenCalledOnce();
  expect(page.getByRole('button', { name: 'Open: Hours logged' }).query()).toBeNull();

  // One of the five lines is ticked, so the checkbox for the whole stage is neither on nor off.
  // Clicking it then ticks the remaining four.
  const whole = checkbox('Tick every item in Shot');
  await expect.poll(() => whole.element()).toHaveProperty('indeterminate', true);
  await whole.click();
  await expect.element(page.getByText('Shot · 5/5')).toBeVisible();
  await page.getByRole('button', { name: 'Next: In post →' }).click();
  expect(stored().status).toBe('In post');
  // The Next button is gone after the click, so the focus must have moved to the tab of the new
  // stage.
  await expect.element(tab('In post')).toHaveFocus();
  // The other stages still have open lines, so the project isn't complete and archiving isn't
  // offered.
  expect(ask).not.toHaveBeenCalled();
});

test('Enter adds a custom line, and unsubmitted text survives ticking another line', async () => {
  const add = page.getByRole('textbox', { name: 'New checklist item' }).first();
  // The surrounding spaces check that the text is trimmed before it becomes a line.
  await add.fill('  Return the crane  ');
  await userEvent.keyboard('{Enter}');
  await expect.element(checkbox('Return the crane')).toBeVisible();
  await expect.element(add).toHaveValue('');
  await expect.element(add).toHaveFocus();

  // Ticking another line renders the whole block again while this text is still only in the input.
  await add.fill('Thank the');
  await checkbox('Hours logged').click();
  await expect.element(add).toHaveValue('Thank the');
  await add.fill('');

  await page.getByRole('button', { name: 'Remove item' }).click();
  expect(stored().extraChecks).toEqual([]);
});

test('the open folds stay open through every change', async () => {
  await page.getByText('All stages').click();
  // This fold lies inside "All stages", so both have to be reopened after the tick for the line to
  // stay visible.
  await page.getByText('Quoted 0/4').click();
  await checkbox('Terms and contract sent').click();
  await expect.element(page.getByText('Quoted 1/4')).toBeVisible();
  await expect.element(checkbox('Terms and contract sent')).toBeVisible();
});

test('archiving is offered once for a complete project, and again after a change of stage', async () => {
  // With every other stage complete, ticking Shot completes the whole project.
  for (const stage of STAGES) if (stage !== 'Shot') tick(stage);
  ask.mockReturnValue(false);
  await checkbox('Tick every item in Shot').click();
  await expect.poll(() => stored().archiveAsked).toBeGreaterThan(0);
  // Unticking and ticking again completes the project a second time. The declined offer is
  // remembered in `archiveAsked`, so no new question may appear.
  await checkbox('Hours logged').click();
  await checkbox('Hours logged').click();
  await expect.poll(() => itemsFor(stored(), 'Shot').every(({ done }) => done)).toBe(true);
  // The offer is made after the paint. Wait for it, so that a wrong offer can't run after the stage changes.
  await afterPaint();

  ask.mockReturnValue(true);
  // Changing the stage deletes `archiveAsked`. The next completion, brought about by "Paid", may
  // therefore ask again, and this time the answer is yes.
  await tab('Delivered').click();
  await checkbox('Paid').click();
  await checkbox('Paid').click();
  await expect.poll(() => stored().status).toBe('Archived');
  // One call was declined and one accepted. A third would mean that the repeated tick in Shot had
  // asked too.
  expect(ask).toHaveBeenCalledTimes(2);
});

test('a cancelled booking has no workflow block, and an unknown status selects the first stage', async () => {
  expect(workflowBlock({ ...stored(), status: 'Cancelled' })).toBeNull();
  // "On hold" isn't in `STAGES`, so its index of -1 is raised to 0, which is Enquiry.
  update(db => Object.assign(db.bookings[0]!, { status: 'On hold' }));
  await expect.element(tab('1 Enquiry')).toHaveAttribute('aria-selected', 'true');
});

test('a stage without lines has no tick-all checkbox and no Next button', () => {
  // An empty list gives a progress of 0/0, which must not count as complete.
  update(db => (db.templates.other = { Shot: [] }));
  expect(templateFor('other').Shot).toEqual([]);
  expect(page.getByRole('checkbox', { name: 'Tick every item in Shot' }).query()).toBeNull();
  expect(page.getByRole('button', { name: /^Next/ }).query()).toBeNull();
});
