/** The crew and equipment checkboxes shared by the booking form and the project template form. */
import { db } from '../../core/store/database';
import { qtyOf } from '../../core/store/queries';
import type { CheckOption } from '../../core/ui/form/field';

export const crewChecks = (): CheckOption[] =>
  db.crew.map(({ id, name = '', role }) => ({ value: id, label: name, hint: role }));

export const gearChecks = (): (CheckOption & { group: string; qtyMax: number })[] =>
  db.gear.map(item => ({
    value: item.id,
    label: item.name ?? '',
    group: item.category || 'Other',
    qtyMax: qtyOf(item),
  }));
