/** The form for one line of a booking's lists (hires, rentals, deliverables and licences). */
import { uid } from '../../core/base/text';
import { changeRecord } from '../../core/store/database';
import { splitHires } from '../../core/store/shape';
import type { Field } from '../../core/ui/form/field';
import { openForm } from '../../core/ui/form/form';
import { linesIn, removeLine, type LineOf, type LineList, type BookingRef } from './lines';

export interface LineFormOptions<Line> {
  title: string;
  fields: Field<Extract<keyof Line, string>>[];
  /** Tidies the line about to be stored, in place. `before` is the stored one, when there is one. */
  tidy?: (line: Line, before: Line | undefined) => void;
}

/** Opens the form for a stored or new line. Saving re-adds a line that was deleted while the form was open. */
export function lineForm<Name extends LineList>(
  booking: BookingRef,
  list: Name,
  line: Partial<LineOf<Name>>,
  { title, fields, tidy }: LineFormOptions<LineOf<Name>>,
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
        const saved = before ? lay({ ...before }) : { ...values, id: uid() };
        tidy?.(saved, before);
        if (before) lines[at] = saved;
        else lines.push(saved);
      }),
    onDelete: id ? () => removeLine(booking, list, id) : undefined,
  });
}
