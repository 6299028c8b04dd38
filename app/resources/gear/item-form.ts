/** The two forms for an equipment item: the full editor, and a short form for its location. */
import { changeRecord, db } from '../../core/store/database';
import type { GearItem } from '../../core/store/model';
import { qtyOf } from '../../core/store/queries';
import type { Field } from '../../core/ui/form/field';
import { openForm } from '../../core/ui/form/form';
import { openRecordForm } from '../../core/ui/form/record-form';
import { toast } from '../../core/ui/messages';
import { showIfHidden } from '../show-cards';
import { CATEGORIES, tidyCategory } from './categories';
import { placeOf, placesIn } from './inventory';
import { showAll } from './navigation';

/** The location field. It suggests existing locations, so that one place isn't spelled in several ways. */
const whereItIs = (hint: string): Field<'location'> => ({
  key: 'location',
  label: 'Where it is',
  list: placesIn(db.gear),
  placeholder: 'e.g. Studio shelf B, Van, Flight case 2, With Jo, At the repair shop',
  hint,
});

/**
 * Serves for both adding and editing, and the presence of an `id` decides which. The spread comes
 * after `qty: 1`, so 1 is merely the default and a quantity already set on the item wins.
 */
export const editGear = (item: Partial<GearItem> = {}): void =>
  openRecordForm(
    'gear',
    { qty: 1, ...item },
    {
      title: item.id ? 'Edit equipment' : 'Add equipment',
      fields: [
        { key: 'name', label: 'Item', required: true, placeholder: 'e.g. Sony FX6 body' },
        { key: 'category', label: 'Category', list: CATEGORIES },
        { key: 'serial', label: 'Serial number' },
        whereItIs('Shelf, case, vehicle, person or shop. Your earlier answers are offered as you type.'),
        {
          key: 'qty',
          label: 'Quantity owned',
          type: 'number',
          min: 1,
          hint: 'Bought 4 of the same light? Enter 4 here.',
        },
        { key: 'value', label: 'Replacement value (each)', type: 'number' },
        { key: 'purchased', label: 'Purchased', type: 'date' },
        { key: 'warranty', label: 'Warranty until', type: 'date' },
        {
          key: 'serviceEvery',
          label: 'Service every (months)',
          type: 'number',
          min: 0,
          hint: 'Zarn reminds you when a service, clean or calibration is due.',
        },
        { key: 'firmware', label: 'Firmware version' },
        { key: 'notes', label: 'Notes', type: 'textarea' },
      ],
      // Changes the record in place, so that what is stored has the same form however it was
      // typed.
      tidy: record => {
        // The lists group and filter by category, so spellings have to meet here: " drones "
        // becomes "Drone", and a category of only spaces becomes an empty string.
        record.category = tidyCategory(record.category);
        // Stores the quantity as `qtyOf` reads it, the same reading that the cards, totals and kit
        // limits use.
        record.qty = qtyOf(record);
      },
      onSaved: item.id ? undefined : id => showIfHidden('gear', id, showAll),
    },
  );

/** Opens a form with only the location field, so that recording a move is quick. */
export const moveItem = (item: GearItem): void =>
  openForm<Pick<GearItem, 'location'>>({
    title: `Where is ${item.name ?? ''}?`,
    values: { location: item.location ?? '' },
    fields: [{ ...whereItIs('Leave it empty when there is nothing to say.'), wide: true }],
    // The record is changed inside the `changeRecord` callback, on the `now` it passes in, not on
    // the `item` captured when the form opened. The form's result is whatever `changeRecord`
    // reports.
    onSave: (_, lay) => {
      // Declared out here because the message needs the record's name and new place, known inside
      // the callback, but is shown after the callback has finished.
      let moved = '';
      const saved = changeRecord('gear', item.id, now => {
        lay(now);
        // Has to follow `lay`, which puts the form's values on the record; before it, the old
        // location would be trimmed instead. " Van " is stored as "Van", so it falls under the
        // same place chip, and a location of only spaces ends up empty and gives "Place cleared".
        now.location = placeOf(now);
        moved = now.location ? `${now.name ?? ''}: ${now.location}` : 'Place cleared';
      });
      // The message waits for the outcome, so a change that was not saved is not announced as a
      // move.
      if (saved) toast(moved);
      return saved;
    },
  });
