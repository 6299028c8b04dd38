/** The form that adds a shift by hand or corrects a clocked one. */
import { fmtShort, todayISO } from '../../core/base/dates';
import { byId, changeRecord, db, upsert } from '../../core/store/database';
import type { Shift } from '../../core/store/model';
import { byDate } from '../../core/store/queries';
import type { Field } from '../../core/ui/form/field';
import { openForm } from '../../core/ui/form/form';
import { deleteShift } from './clocking';
import { defaultBreak } from './settings';
import { typedValuesOf, shiftTimesFrom, type TypedShift } from './typed-shift';

const fields = (runs: boolean): Field<keyof TypedShift>[] => [
  {
    key: 'bookingId',
    label: 'Project',
    wide: true,
    type: 'select',
    options: [
      ['', 'No project'],
      ...[...db.bookings]
        .sort((a, b) => byDate(b, a))
        .map(({ id, date, title }): [string, string] => [id, `${fmtShort(date)} — ${title ?? ''}`]),
    ],
  },
  {
    key: 'kind',
    label: 'Kind',
    type: 'select',
    options: [
      ['shoot', 'Shoot day'],
      ['edit', 'Edit / post'],
    ],
  },
  { key: 'date', label: 'Date', type: 'date', required: true },
  { key: 'start', label: 'Start', type: 'time', required: true, half: !runs },
  {
    key: 'end',
    label: 'Finish',
    type: 'time',
    // The hint of two half-width fields spans both. On a running shift, "Leave blank" would seem to apply to Start.
    half: !runs,
    hint: runs
      ? 'Leave blank to keep the clock running.'
      : 'Finishes after midnight? Enter the time; the date stays the start date.',
  },
  { key: 'breakMin', label: 'Breaks (minutes, total)', type: 'number', min: 0 },
  { key: 'note', label: 'Note' },
];

/** Returns the id if the booking still exists, and otherwise '' (the "No project" option). */
const known = (id: string | null | undefined): string => byId('bookings', id)?.id ?? '';

const shown = (shift: Shift): TypedShift => ({ ...typedValuesOf(shift), bookingId: known(shift.bookingId) });

const record = (typed: TypedShift, stored?: Shift): Omit<Shift, 'id'> => ({
  bookingId: known(typed.bookingId) || null,
  kind: typed.kind === 'edit' ? 'edit' : 'shoot',
  note: typed.note,
  ...shiftTimesFrom(typed, stored),
});

const add = (values: TypedShift, options?: { saveLabel: string; unsaved: boolean }): void =>
  openForm<TypedShift>({
    title: 'Add hours',
    fields: fields(false),
    values,
    ...options,
    onSave: typed => upsert('shifts', record(typed)),
  });

const correct = (shift: Shift): void =>
  openForm<TypedShift>({
    title: 'Edit hours',
    fields: fields(shift.end == null),
    values: shown(shift),
    onSave: (typed, lay) => {
      const saved = changeRecord(
        'shifts',
        shift.id,
        now => void Object.assign(now, record(lay(shown(now)), now)),
      );
      // The shift was deleted while the form was open. Offer to save the typed values as a new one.
      if (!saved) add(typed, { saveLabel: 'Save as new', unsaved: true });
    },
    onDelete: () => deleteShift(shift.id),
  });

/** Opens the form for a shift. With null, it adds a new shift and preselects `bookingId`. */
export function editShift(shift: Shift | null, bookingId?: string | null): void {
  if (shift) return correct(shift);
  add({
    bookingId: known(bookingId),
    kind: 'shoot',
    date: todayISO(),
    start: '08:00',
    end: '18:00',
    breakMin: defaultBreak(),
    note: '',
  });
}
