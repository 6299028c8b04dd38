/** The form for a kit. It is also used to create a kit from a booking's equipment. */
import { db } from '../../core/store/database';
import type { Kit } from '../../core/store/model';
import { qtyOf } from '../../core/store/queries';
import type { CheckOption } from '../../core/ui/form/field';
import { openRecordForm } from '../../core/ui/form/record-form';
import { catOf } from './categories';
import { compare } from '../../core/base/text';

/**
 * Sorts by category alone. The sort is stable, so items within a category keep their order from
 * `db.gear`. `qtyMax` passes on the number owned as the limit for each item.
 */
const allEquipment = (): CheckOption[] =>
  db.gear
    .map(item => ({ value: item.id, label: item.name ?? '', group: catOf(item), qtyMax: qtyOf(item) }))
    .sort((a, b) => compare(a.group, b.group));

/**
 * A kit without an `id` is treated as new even when it arrives with equipment filled in. Ticked
 * item ids go to `gear` and their quantities to `gearQty`, keyed by item id. The options are built
 * when the form opens, so they reflect the equipment at that moment.
 */
export const editKit = (kit: Partial<Kit> = {}): void =>
  openRecordForm('kits', kit, {
    title: kit.id ? 'Edit kit' : 'New kit',
    fields: [
      {
        key: 'name',
        label: 'Kit name',
        required: true,
        placeholder: 'e.g. Interview set, Car shoot',
      },
      { key: 'description', label: 'Type of shoot' },
      {
        key: 'gear',
        label: 'Equipment in this kit',
        type: 'checks',
        qtyKey: 'gearQty',
        checks: allEquipment(),
        empty: 'Add equipment first, then build kits from it.',
      },
      {
        key: 'notes',
        label: 'Notes / reminders',
        type: 'textarea',
        hint: 'Consumables, permits or things to buy or hire that are not in your inventory.',
      },
    ],
  });
