/** The equipment rented in for one job. */
import { fmtShort } from '../../core/base/dates';
import { h } from '../../core/base/element';
import type { Booking, Rental } from '../../core/store/model';
import { addFootButton, rowGroup, rowList } from '../../core/ui/block';
import { pill, type Tone } from '../../core/ui/components';
import type { Field } from '../../core/ui/form/field';
import { detailLine, costText, lineRow } from './block';
import { rentalsOf } from './lines';
import { openLineForm } from './open';

/**
 * The order matters twice: it is the order of the choices in the form, and the first entry is what
 * `rentalsBlock` falls back to.
 */
const BOOKED = [
  ['no', 'Not yet', 'pending'],
  ['yes', 'Booked', 'ok'],
  ['back', 'Returned', 'neutral'],
] as const satisfies [value: Rental['booked'], words: string, tone: Tone][];

const FIELDS: Field<keyof Rental>[] = [
  { key: 'item', label: 'Item', required: true, wide: true },
  { key: 'from', label: 'Rental house / owner' },
  { key: 'cost', label: 'Cost', type: 'number' },
  { key: 'pickup', label: 'Pick up', type: 'date' },
  { key: 'return', label: 'Return', type: 'date' },
  {
    key: 'booked',
    label: 'Booked',
    type: 'select',
    options: BOOKED.map(([value, words]) => [value, words]),
  },
];

/**
 * Without a rental, the form starts on the booking's first day as not yet booked. Those values
 * have no id, so `lineForm` offers no Delete and saves a new line.
 */
const editRental = (booking: Booking, rental?: Rental): Promise<void> =>
  openLineForm(booking, 'rentals', rental ?? { pickup: booking.date, booked: 'no' }, {
    title: rental ? 'Edit rented item' : 'Add rented item',
    fields: FIELDS,
  });

export function rentalsBlock(booking: Booking): HTMLElement {
  // Reading through `rentalsOf` also lists rentals that are still stored in `hires`. Editing one
  // of them works because `lineForm` calls `splitHires` on the stored booking before it looks for
  // the id.
  const rentals = rentalsOf(booking);
  return rowGroup(
    'bk-rentals',
    `Rented (${rentals.length})`,
    rowList(
      rentals.map(rental => {
        // `return` is a reserved word, so it can't be a variable name.
        const { id, item, from, pickup, return: back, cost } = rental;
        // A rental with no `booked` value, or an unknown one, shows as "Not yet".
        const [, words, tone] = BOOKED.find(([booked]) => booked === rental.booked) ?? BOOKED[0];
        return lineRow(
          id,
          () => void editRental(booking, rental),
          h('b', null, item),
          pill(words, tone),
          detailLine(
            from,
            pickup && `pick up ${fmtShort(pickup)}`,
            back && `back ${fmtShort(back)}`,
            costText(cost),
          ),
        );
      }),
    ),
    addFootButton('+ Add rented item', () => void editRental(booking)),
  );
}
