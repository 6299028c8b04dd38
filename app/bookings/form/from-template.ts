/** A new booking that starts from one of the person's templates. */
import { openBookingForm } from './booking-form';
import { blankBooking } from './edit-booking';
import type { Go } from '../navigation';
import { applyTemplateDefaults } from '../templates/apply';
import { pickTemplate } from '../templates/pick';

export const bookFromTemplate = (day: string, go: Go): void =>
  pickTemplate(template => openBookingForm(applyTemplateDefaults(blankBooking(day), template), go));
