/** The form for adding or editing a crew member. */
import { rateValues } from '../../core/base/rates';
import type { CrewPerson } from '../../core/store/model';
import { rateFields, tidyRate } from '../../core/ui/form/rate';
import { openRecordForm } from '../../core/ui/form/record-form';
import { settingsLink } from '../../core/ui/place-link';
import { showIfHidden } from '../show-cards';
import { showAll } from './navigation';

/**
 * An `id` decides between editing and adding, so a call without arguments opens an empty form. The
 * values from `rateValues` are spread last and win over the person's own fields of the same name.
 * Only a new person gets an `onSaved`, which hands `showAll` to `showIfHidden` so that the list's
 * search and filter can be cleared.
 */
export const editCrew = (person: Partial<CrewPerson> = {}): void =>
  openRecordForm(
    'crew',
    { ...person, ...rateValues(person) },
    {
      title: person.id ? 'Edit crew member' : 'Add trusted crew',
      fields: [
        { key: 'name', label: 'Name', required: true },
        { key: 'role', label: 'Role', type: 'role' },
        { key: 'phone', label: 'Phone', type: 'tel' },
        { key: 'email', label: 'Email', type: 'email' },
        ...rateFields(person, [
          'Prices this person’s line on quotes, invoices and the budget: a day rate per shoot day, or an hourly rate for a standard day’s hours (',
          settingsLink('Hours & breaks'),
          ').',
        ]),
        {
          key: 'link',
          label: 'Link to their work',
          type: 'url',
          wide: true,
          placeholder: 'https://… showreel / portfolio',
        },
        { key: 'notes', label: 'Notes', type: 'textarea' },
      ],
      // Without an earlier record, the person the form was opened with serves as the one to
      // compare against.
      tidy: (record, before) => tidyRate(record, before ?? person),
      onSaved: person.id ? undefined : id => showIfHidden('crew', id, showAll),
    },
  );
