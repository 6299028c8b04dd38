/** The way to the booking form, which is fetched when it is first opened. */
import type { Booking } from '../../core/store/model';
import { onUse } from '../../core/ui/load';
import type { Go } from '../navigation';

const form = onUse('the booking form', () => import('./booking-form'));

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
