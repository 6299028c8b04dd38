import { momentOf } from '../core/base/dates';
import type { PhoneEvent } from '../core/phone-shell';
import type { CalendarEvent } from './events';

/** The phone ends an all-day event at 23:59:59 of its last day, this many ms before the exclusive end. */
export const ALL_DAY_SHORTFALL_MS = 1000;

/** Converts an event to the format of the phone shell's calendar API. */
export const phoneEventOf = (event: CalendarEvent): PhoneEvent => ({
  title: event.title,
  description: event.description,
  location: event.location,
  isAllDay: event.allDay,
  startDate: event.allDay ? momentOf(event.start) : event.start,
  endDate: event.allDay ? momentOf(event.end) - ALL_DAY_SHORTFALL_MS : event.end,
});
