/** The lines that a booking carries: people hired, equipment rented, shots. Each is changed as it is stored now. */
import { uid } from '../../core/base/text';
import { changeRecord } from '../../core/store/database';
import type { Booking } from '../../core/store/model';
import { splitHires } from '../../core/store/shape';
import type { Field } from '../../core/ui/form/field';
import { openForm } from '../../core/ui/form/form';

export type ListName = 'hires' | 'rentals' | 'shots' | 'media' | 'deliverables' | 'licences';
export type LineOf<Name extends ListName> = NonNullable<Booking[Name]>[number];

/** Any copy of the booking: only the stored one is changed. */
type Which = Pick<Booking, 'id'>;

const linesIn = <Name extends ListName>(booking: Booking, list: Name): LineOf<Name>[] =>
  ((booking as Record<ListName, unknown[] | undefined>)[list] ??= []) as LineOf<Name>[];

/** @returns false when the booking has gone: the person has been told */
export const addLines = <Name extends ListName>(
  booking: Which,
  list: Name,
  lines: Omit<LineOf<Name>, 'id'>[],
): boolean =>
  changeRecord('bookings', booking.id, stored => {
    linesIn(stored, list).push(...lines.map(line => ({ ...line, id: uid() }) as LineOf<Name>));
  });

export const changeLine = <Name extends ListName>(
  booking: Which,
  list: Name,
  id: string,
  change: Partial<LineOf<Name>>,
): boolean =>
  changeRecord('bookings', booking.id, stored => {
    const line = linesIn(stored, list).find(its => its.id === id);
    return !!line && !!Object.assign(line, change);
  });

export const removeLine = (booking: Which, list: ListName, id: string): boolean =>
  changeRecord('bookings', booking.id, stored => {
    splitHires(stored);
    const lines = linesIn(stored, list);
    const at = lines.findIndex(line => line.id === id);
    if (at < 0) return false;
    lines.splice(at, 1);
    // What was agreed with a person hired goes with them.
    if (list === 'hires') for (const answers of [stored.crewStatus, stored.crewCall]) delete answers?.[id];
    return true;
  });

interface LineFormOptions<Line> {
  title: string;
  fields: Field<Extract<keyof Line, string>>[];
  /** The line to store, where that is more than the form's values. `before` is the stored one, when there is one. */
  tidy?: (line: Line, values: Line, before?: Line) => Line;
}

/** The form of one line, or of a new one. A line deleted while its form was open is added again. */
export function openLineForm<Name extends ListName>(
  booking: Which,
  list: Name,
  line: Partial<LineOf<Name>>,
  { title, fields, tidy = its => its }: LineFormOptions<LineOf<Name>>,
): void {
  const { id } = line;
  openForm<LineOf<Name>>({
    title,
    fields,
    values: line,
    onSave: (values, lay) =>
      changeRecord('bookings', booking.id, stored => {
        splitHires(stored);
        const lines = linesIn(stored, list);
        const at = lines.findIndex(its => its.id === id);
        const before = lines[at];
        if (before) lines[at] = tidy(lay({ ...before }), values, before);
        else lines.push({ ...tidy(values, values), id: uid() });
      }),
    onDelete: id ? () => removeLine(booking, list, id) : undefined,
  });
}
