/** The people hired for one job, in addition to the user's own crew. */
import { rateText, rateValues } from '../../core/base/rates';
import { count, joinWithDots } from '../../core/base/text';
import type { Booking, Hire } from '../../core/store/model';
import { currency, shootDaysOf } from '../../core/store/queries';
import { addFootButton, rowGroup, rowList, rowNote } from '../../core/ui/block';
import type { Field } from '../../core/ui/form/field';
import { rateFields, tidyRate } from '../../core/ui/form/rate';
import { settingsLink } from '../../core/ui/place-link';
import { crewRow } from './crew-row';
import { hiredPeople } from './lines';
import { openLineForm } from './open';

/**
 * A function, not a constant as in the other lists, because the rate fields depend on the hire
 * being edited.
 */
const fields = (hire?: Hire): Field<keyof Hire>[] => [
  { key: 'name', label: 'Name', required: true },
  { key: 'role', label: 'Role', type: 'role' },
  ...rateFields(hire, [
    'Feeds the budget and the suggested quote lines: a day rate per day, or an hourly rate for a standard day’s hours (',
    settingsLink('Hours & breaks'),
    '). Never goes to the crew.',
  ]),
  { key: 'days', label: 'Days', type: 'number', min: 0, step: 'any', wide: true },
  { key: 'phone', label: 'Phone', type: 'tel' },
  { key: 'email', label: 'Email', type: 'email' },
  { key: 'notes', label: 'Notes', type: 'textarea', rows: 2 },
];

/**
 * The values from rateValues are spread last, so they win over the hire's own fields of the same
 * name. The spread makes a new object, so the booking's hire isn't changed by filling in the form.
 * A new hire starts with a day rate and as many days as shootDaysOf gives for the booking.
 */
function editHire(booking: Booking, hire?: Hire): Promise<void> {
  return openLineForm(
    booking,
    'hires',
    hire ? { ...hire, ...rateValues(hire) } : { rateUnit: 'day', days: shootDaysOf(booking) },
    {
      title: hire ? 'Edit hired person' : 'Hire someone for this job',
      fields: fields(hire),
      tidy: tidyRate,
    },
  );
}

/**
 * Blank, zero and non-numeric values all give an empty text, because Number turns them into 0 or
 * NaN. A typed '3' gives "3 days".
 */
const daysText = (days: Hire['days']): string => (Number(days) ? count(Number(days), 'day') : '');

export function hiresBlock(booking: Booking): HTMLElement {
  // Read the hires through hiredPeople, not from the booking directly. setCallTime checks against
  // the same function, so a call time typed in one of these rows is accepted for as long as the
  // person is still hired.
  const people = hiredPeople(booking);
  return rowGroup(
    'bk-hires',
    `Hires (${people.length})`,
    people.length
      ? rowList(
          people.map(hire =>
            crewRow(booking, hire, {
              sub: joinWithDots(rateText(hire, currency()), daysText(hire.days)),
              // Passing this gives the row its Edit button. The rate and days in `sub` follow the
              // role on the row's second line.
              onEdit: () => void editHire(booking, hire),
            }),
          ),
        )
      : rowNote(
          'People hired in for this job: they go on the call sheet and the crew link like your own crew, and their cost goes in the budget.',
        ),
    addFootButton('+ Hire someone', () => void editHire(booking)),
  );
}
