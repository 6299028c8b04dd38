/** Links that open a web calendar's form for a new event, filled in. */
import { CALENDAR_HOSTS } from '../../core/settings';
import type { CalendarEvent } from '../events';
import { compactForm, isoOf } from '../moments';

/**
 * Google takes start and end in one parameter, separated by a slash: "20260303/20260306" for whole
 * days, or "20260303T140000Z/20260304T013000Z" with times.
 */
export const googleLink = (event: CalendarEvent): string =>
  withQuery(`${CALENDAR_HOSTS.google}/calendar/render`, {
    action: 'TEMPLATE',
    text: event.title,
    dates: `${compactForm(event.start)}/${compactForm(event.end)}`,
    details: event.description,
    location: event.location,
  });

/**
 * Work and personal accounts differ only in the host. An all-day event passes its plain dates on,
 * while a timed one is converted to full UTC timestamps.
 */
export function outlookLink(event: CalendarEvent, account: 'personal' | 'work'): string {
  const host = account === 'work' ? CALENDAR_HOSTS.outlookWork : CALENDAR_HOSTS.outlookPersonal;
  return withQuery(`${host}/calendar/0/deeplink/compose`, {
    path: '/calendar/action/compose',
    rru: 'addevent',
    subject: event.title,
    startdt: event.allDay ? event.start : isoOf(event.start),
    enddt: event.allDay ? event.end : isoOf(event.end),
    body: event.description,
    location: event.location,
    allday: String(event.allDay),
  });
}

/**
 * `dur` is sent only for all-day events; for timed ones it is empty and `withQuery` drops it.
 */
export const yahooLink = (event: CalendarEvent): string =>
  withQuery(`${CALENDAR_HOSTS.yahoo}/`, {
    v: '60',
    title: event.title,
    st: compactForm(event.start),
    et: compactForm(event.end),
    desc: event.description,
    in_loc: event.location,
    dur: event.allDay ? 'allday' : '',
  });

/**
 * Leaves out empty values, such as a missing place, and encodes the others, so "A&B" becomes
 * "A%26B" and can't split the query. The text "false" isn't empty and is kept.
 */
const withQuery = (address: string, values: Record<string, string>): string =>
  `${address}?${new URLSearchParams(Object.entries(values).filter(([, value]) => value))}`;
