/** The ways to the booking form, which is fetched when it is first opened. */
import { h } from '../../core/base/element';
import type { Booking } from '../../core/store/model';
import { button } from '../../core/ui/blocks';
import { onUse } from '../../core/ui/load';
import type { Go } from '../navigation';

const form = onUse('the booking form', () => import('./booking-form'));
const templates = onUse('the templates', () => import('../templates/pick'));

/** The values of a new booking. */
export const blankBooking = (date: string): Partial<Booking> & Pick<Booking, 'date'> => ({
  type: 'brand',
  status: 'Enquiry',
  date,
  title: '',
  client: '',
  endDate: '',
  start: '',
  end: '',
  address: '',
  notes: '',
  stakeholders: [],
  crew: [],
  gear: [],
});

/** Opens the form of a stored booking, or of the values of a new one. */
export const editBooking = async (booking: Partial<Booking>, go: Go): Promise<void> =>
  (await form())?.openBookingForm(booking, go);

const fromTemplate = async (day: string, go: Go): Promise<void> =>
  (await templates())?.bookFromTemplate(day, go);

/** The buttons that start a booking, at the head of the month and of a day. */
export const newBooking = (day: string, go: Go): HTMLElement =>
  h(
    'div',
    { class: 'actions' },
    button('📐 From template', () => fromTemplate(day, go)),
    button('+ New', () => editBooking(blankBooking(day), go), 'primary'),
  );
