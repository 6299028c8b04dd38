/** The form of one line that a booking carries. */
import { uid } from '../../core/base/text';
import { changeRecord } from '../../core/store/database';
import { splitHires } from '../../core/store/shape';
import type { Field } from '../../core/ui/form/field';
import { openForm } from '../../core/ui/form/form';
import { linesIn, removeLine, type LineOf, type ListName, type Which } from './lines';

export interface LineFormOptions<Line> {
  title: string;
  fields: Field<Extract<keyof Line, string>>[];
  /** The line to store, where that is more than the form's values. `before` is the stored one, when there is one. */
  tidy?: (line: Line, values: Line, before?: Line) => Line;
}

/** Opens it for a stored line, or a new one. A line deleted while its form was open is added again. */
export function lineForm<Name extends ListName>(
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
