/*
 * Tests a draft from its first edit to Done, Cancel or a background save, while the stored booking
 * changes underneath it. Edits go straight into the open draft, as the inputs would make them, and
 * the checks read the booking back from the store along with the messages shown. Every test starts
 * from the same one-day shoot, whose sheet is at version 2. `myEdits` and `saveElsewhere` touch
 * different fields of the same first line, so the merge has to work field by field.
 */
import { beforeEach, expect, test } from 'vitest';
import { toasts } from '../../../test/dom';
import { byId, changeRecord, db, RECORD_GONE, replace, revision } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import type { Booking } from '../../core/store/model';
import { cancelEdit, startEdit, type Editor } from './editor';
import { ONE_DAY, shoots } from './fixtures/shoots';
import { commitDraft, isEditing, openEditor, saveDraftNow } from './open-draft';
import { markSent } from './send';
import { sheetState } from './state';

beforeEach(() => {
  replace(shoots(ONE_DAY));
  document.body.replaceChildren();
});

/**
 * A clone, so a copy taken before an edit still shows the old state afterwards.
 */
const stored = (): Booking => structuredClone(byId('bookings', 'one') as Booking);
const lines = (): string[] | undefined =>
  stored().callSheet?.schedule?.map(({ time, item }) => `${time} ${item}`);

/**
 * Goes on with the open draft if there is one, so several calls can build up one edit. Without
 * `touch`, the draft would not count as changed.
 */
function type(change: (draft: Editor) => unknown): void {
  if (!isEditing()) startEdit(stored());
  const editor = openEditor() as Editor;
  change(editor);
  editor.touch();
}

/** What another window saves while the draft is open. */
const saveElsewhere = (): boolean =>
  changeRecord('bookings', 'one', ({ callSheet: sheet = {}, crewCall = {} }) => {
    Object.assign(sheet, { dress: 'Boots', version: (sheet.version ?? 0) + 1, include: { kit: false } });
    Object.assign(sheet.schedule?.[0] ?? {}, { time: '09:30' });
    sheet.schedule?.push({ id: 'theirs', time: '17:00', item: 'Drone' });
    crewCall.cleo = '06:00';
  });

/**
 * Covers each kind of change: a field, a flag, part of a line, a line replaced by another, a blank
 * line, a call time cleared and one added.
 */
const myEdits = ({ cs, crewCall }: Editor): void => {
  cs.lunch = '13:00';
  cs.include.sun = false;
  Object.assign(cs.schedule[0] ?? {}, { item: 'Interview' });
  cs.schedule.splice(
    2,
    1,
    { id: 'mine', time: '15:00', item: 'B-roll' },
    { id: 'blank', time: '', item: '' },
  );
  Object.assign(crewCall, { ana: '', ben: '06:30' });
};

test('Done applies only the user’s changes, over what was saved and sent elsewhere meanwhile', () => {
  type(myEdits);
  saveElsewhere();
  markSent('one');
  const { sentAt, sentHash } = stored().callSheet ?? {};
  expect(commitDraft()).toBe(true);
  // The version goes from 2 to 3 elsewhere and to 4 here, counted from what is stored and not from
  // the draft.
  expect(stored().callSheet).toMatchObject({
    lunch: '13:00',
    dress: 'Boots',
    include: { sun: false, kit: false },
    version: 4,
    sentAt,
    sentHash,
  });
  // The first line has their time and this draft's item. The line added elsewhere comes before the
  // one added here, because new lines are appended to what is stored.
  expect(lines()).toEqual(['09:30 Interview', '07:30 Crew call', '17:00 Drone', '15:00 B-roll']);
  // The blank time removes Ana's entry instead of storing an empty one.
  expect(stored().crewCall).toEqual({ ben: '06:30', cleo: '06:00' });
  expect([sheetState(stored()), toasts().at(-1), isEditing()]).toEqual([
    'changed',
    'Call sheet saved (v4)',
    false,
  ]);
});

test('a line edited here survives its removal elsewhere, and an untouched one does not', () => {
  type(({ cs }) => Object.assign(cs.schedule[0] ?? {}, { item: 'Interview' }));
  changeRecord('bookings', 'one', ({ callSheet = {} }) => void (callSheet.schedule = []));
  commitDraft();
  expect(lines()).toEqual(['09:00 Interview']);
});

// The draft was touched, but blank lines and blank times are left out of the comparison.
test('Done writes nothing when the draft ends as it began', () => {
  type(({ cs, crewCall }) => {
    cs.schedule.push({ id: 'blank', time: '', item: '' });
    crewCall.ben = '';
  });
  const before = revision();
  expect([commitDraft(), revision(), toasts()]).toEqual([false, before, []]);
});

test('a background save writes one version quietly, and Done adds another only after more changes', () => {
  type(myEdits);
  saveDraftNow();
  saveDraftNow();
  expect([stored().callSheet?.version, isEditing('one'), toasts()]).toEqual([3, true, []]);
  expect(commitDraft()).toBe(false);

  // The commit above closed the draft, so this opens a new one. Going back to 13:00 still counts
  // as a change, because 14:00 was saved in between: versions 4 and 5.
  type(({ cs }) => (cs.lunch = '14:00'));
  saveDraftNow();
  type(({ cs }) => (cs.lunch = '13:00'));
  commitDraft();
  expect(stored().callSheet).toMatchObject({ version: 5, lunch: '13:00' });
});

test.each([
  ['a sent sheet', () => markSent('one')],
  ['a booking without a sheet', () => replace(shoots({ id: 'one', date: ONE_DAY.date }))],
])('Cancel undoes the background saves of %s', (_, prepare) => {
  prepare();
  const before = stored();
  type(myEdits);
  saveDraftNow();
  type(({ cs }) => (cs.notes = 'More'));
  saveDraftNow();
  cancelEdit();
  // The two bookkeeping fields are levelled on both sides, so only the content is compared.
  expect({ ...stored(), updatedAt: 0, fieldTimes: 0 }).toEqual({ ...before, updatedAt: 0, fieldTimes: 0 });
});

test('Cancel keeps what another window saved after the background save', () => {
  type(myEdits);
  saveDraftNow();
  saveElsewhere();
  cancelEdit();
  expect(stored().callSheet).toMatchObject({ lunch: '12:30', dress: 'Boots' });
  // Only the item of the first line is undone, so their 09:30 stays. The removed line returns and
  // the one added here goes.
  expect(lines()).toEqual(['09:30 First shot', '07:30 Crew call', ' Pick up keys', '17:00 Drone']);
  expect(stored().crewCall).toEqual({ ana: '07:00', cleo: '06:00' });
});

test('a draft doesn’t bring a deleted booking back, or claim that it was saved', () => {
  type(myEdits);
  remove('bookings', 'one');
  saveDraftNow();
  commitDraft();
  // The only message is that the record is gone.
  expect([db.bookings, toasts(), isEditing()]).toEqual([[], [RECORD_GONE], false]);
});
