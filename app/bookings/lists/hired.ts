/** Whom and what a job brings in from outside. */
import type { Booking, Hire, Rental } from '../../core/store/model';
import { migrateBooking } from '../../core/store/shape';

// Older copies, and the people who share a booking from them, kept rented equipment among the people.
export const hiredPeople = (booking: Booking): Hire[] => migrateBooking(booking).hires ?? [];
export const rentalsOf = (booking: Booking): Rental[] => migrateBooking(booking).rentals ?? [];
