/*
 * Runs the record form in a real page against the in-memory `db`, from opening it to what ends up
 * in the store. The tests fill boxes, press the form's buttons and then compare `db` and the
 * callbacks. Two of them change or delete the record while its form is open, since saving has to
 * work on the record as it is stored at that moment. All share `db`, the page and `onSaved`, so
 * these are reset around each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { pressNow } from '../../../../test/dom';
import { byId, db, RECORD_GONE, replace } from '../../store/database';
import { remove } from '../../store/delete';
import { blank, type Draft, type Venue } from '../../store/model';
import type { Field } from './field';
import { openRecordForm } from './record-form';

/**
 * There is no field for `access` or `type`, so the tests can see that such keys survive a save.
 */
const FIELDS: Field<keyof Venue>[] = [
  { key: 'name', label: 'Name', required: true },
  { key: 'phone', label: 'Phone', type: 'tel' },
  { key: 'permit', label: 'Permit', type: 'select', options: ['Unknown', 'Required'] },
  {
    key: 'perms',
    label: 'Rules',
    type: 'matrix',
    items: [
      ['drone', 'Drones'],
      ['smoke', 'Smoke'],
    ],
  },
  { key: 'notes', label: 'Notes', type: 'textarea' },
];
const PIER: Venue = { id: 'pier', name: 'Pier', phone: '1', perms: { drone: 'no' }, updatedAt: 1 };
const onSaved = vi.fn();

/** Simulates merging another window's save, which replaces the record objects. */
const changedElsewhere = (change: Partial<Venue>): void =>
  replace({ ...db, venues: db.venues.map(venue => ({ ...venue, ...change })) });
const write = (name: string, text: string): void => {
  const box = page.getByRole('textbox', { name }).element() as HTMLInputElement;
  box.value = text;
};

// The clone keeps `PIER` intact, as saving edits the stored record in place.
beforeEach(() => {
  replace({ ...blank(), venues: [structuredClone(PIER)] });
  onSaved.mockClear();
});
afterEach(() => document.body.replaceChildren());

test('saving changes what the user changed, and keeps what others did meanwhile', () => {
  openRecordForm('venues', byId('venues', 'pier') ?? {}, { title: 'Venue', fields: FIELDS, onSaved });
  // The form still shows phone "1". The user leaves it alone, so it doesn't count as an edit and
  // "2" stays. `notes` was unset on opening, and its empty box must not replace the text that has
  // arrived since.
  changedElsewhere({
    phone: '2',
    notes: 'Gate code 4411',
    access: 'By the lift',
    perms: { drone: 'no', smoke: 'ask' },
  });
  write('Name', 'Pier 4');
  pressNow('Save');
  expect(db.venues).toEqual([
    {
      id: 'pier',
      name: 'Pier 4',
      phone: '2',
      // A field that had no value takes what the form showed.
      permit: 'Unknown',
      notes: 'Gate code 4411',
      access: 'By the lift',
      perms: { drone: 'no', smoke: 'ask' },
      updatedAt: expect.toSatisfy((at: number) => at > 1) as number,
      fieldTimes: expect.anything() as unknown,
    },
  ]);
  expect(onSaved).toHaveBeenCalledWith('pier');
});

test('a record that was deleted meanwhile stays deleted, and the user is told', async () => {
  openRecordForm('venues', PIER, { title: 'Venue', fields: FIELDS, onSaved });
  remove('venues', 'pier');
  write('Name', 'Pier 4');
  pressNow('Save');
  expect(db.venues).toEqual([]);
  expect(document.querySelector('.toast')?.textContent).toBe(RECORD_GONE);
  expect(onSaved).not.toHaveBeenCalled();

  // The typed text is now only in the form that opened instead.
  const question = vi.spyOn(window, 'confirm').mockReturnValueOnce(false);
  // A locator searches anew at each use, so this finds the box in the reopened form. Focus arrives
  // after a short timeout, hence the awaited check.
  const name = page.getByRole('textbox', { name: 'Name' });
  await expect.element(name).toHaveFocus();
  // Nothing was typed in this second form. It asks before closing because it was opened with
  // `unsaved`.
  await page.getByRole('button', { name: 'Close' }).click();
  expect(question).toHaveBeenCalledOnce();
  // The answer has arrived. Before, the stored venues could still be merged into those of the next test.
  await expect.element(name).toHaveFocus();
  await expect.element(name).toHaveValue('Pier 4');
});

test('a new record is added with what it was opened with, and tidied first', () => {
  // The empty text area is read as an empty string, not undefined, so `??=` would leave it as it
  // is.
  const tidy = (venue: Draft<Venue>): void => void (venue.notes ||= 'None');
  openRecordForm('venues', { type: 'Studio' }, { title: 'Venue', fields: FIELDS, tidy, onSaved });
  expect(page.getByRole('button', { name: 'Delete' }).query()).toBeNull();
  write('Name', 'Loft');
  pressNow('Save');
  expect(db.venues[1]).toMatchObject({ name: 'Loft', type: 'Studio', notes: 'None' });
  expect(onSaved).toHaveBeenCalledWith(db.venues[1]?.id);
});

test('Delete leaves the mark that keeps it deleted everywhere', async () => {
  vi.spyOn(window, 'confirm').mockReturnValueOnce(true);
  const onDeleted = vi.fn();
  openRecordForm('venues', PIER, { title: 'Venue', fields: FIELDS, onDeleted });
  pressNow('Delete');
  // The handler awaits the answer before it deletes, so the list is polled. `onDeleted` runs in
  // the same step as the removal and needs no wait of its own.
  await expect.poll(() => db.venues).toEqual([]);
  expect(db.deleted).toHaveProperty('pier');
  expect(onDeleted).toHaveBeenCalledOnce();
});
