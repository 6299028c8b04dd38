/** Entry points to the booking form, which loads lazily. */
import { todayISO } from '../../core/base/dates';
import { h } from '../../core/base/element';
import type { Booking } from '../../core/store/model';
import { button } from '../../core/ui/components';
import { onUse } from '../../core/ui/load';
import { go, type Navigate } from '../navigation';

const form = onUse('the booking form', () => import('./booking-form'));
const templates = onUse('the templates', () => import('../templates/pick'));

/** Returns the initial form values of a new booking. */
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

/** Opens the form for a stored booking, or for a new one with the given values. */
export const editBooking = async (booking: Partial<Booking>, go: Navigate): Promise<void> =>
  (await form())?.openBookingForm(booking, go);

const fromTemplate = async (day: string, go: Navigate): Promise<void> =>
  (await templates())?.bookFromTemplate(day, go);

/**
 * The "New booking" button that a sheet shows while its list of bookings is empty.
 * @param close closes the sheet
 */
export const firstBooking = (close: () => void): HTMLElement =>
  button('+ New booking', () => {
    close();
    void editBooking(blankBooking(todayISO()), go);
  });

/** The buttons that create a booking, shown in the header of the month and day views. */
export const newBookingButtons = (day: string, go: Navigate): HTMLElement =>
  h(
    'div',
    { class: 'actions' },
    button('📐 From template', () => fromTemplate(day, go), '', { 'data-fk': 'from-template' }),
    button('+ New', () => editBooking(blankBooking(day), go), 'primary'),
  );
