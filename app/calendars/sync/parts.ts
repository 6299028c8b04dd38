/**
 * Each event carries a mark of its title, times and place as the app last sent them, and the timestamp of that version of
 * the booking. Any device can then tell what was edited in the calendar from what was changed in the app, even if a
 * response was lost or another device sent the event.
 */
import { shortHash } from '../../core/base/text';
import { time } from '../../core/store/shape';
import type { CalendarEvent } from '../events';
import type { ListedEvent } from '../services/service';

/** What can be edited in the calendar. */
export const PARTS = ['title', 'times', 'place'] as const;
export type EventPart = (typeof PARTS)[number];

type Content = Pick<CalendarEvent | ListedEvent, 'title' | 'allDay' | 'start' | 'end' | 'location'>;

const marksOf = ({ title, allDay, start, end, location }: Content): string[] => {
  const times = [start, end].map(when => (allDay || typeof when === 'number' ? when : Date.parse(when)));
  return [words(title), times.join('/'), words(location)].map(shortHash);
};

/** Returns the text that an event carries when it is sent. */
export const sentVersionOf = (event: Content, updatedAt = 0): string =>
  [...marksOf(event), updatedAt.toString(36)].join('.');

/** The latest time that a `Date` can hold. */
const LAST_TIME = 8.64e15;

/** Returns the timestamp of the booking from which an event was sent, or 0 if it makes no sense. */
export function versionTime(version: string): number {
  const at = time(parseInt(version.split('.')[PARTS.length] ?? '', 36));
  return at <= LAST_TIME ? at : 0;
}

/** Whether the event was sent from a newer version of the booking than this device has. */
export const isFromNewerBooking = (version: string, { updatedAt = 0 }: CalendarEvent): boolean =>
  versionTime(version) > updatedAt;

/** Whether the event has not been edited in the calendar since the app sent it. */
export const isAsSent = (listed: ListedEvent): boolean =>
  !!listed.sent && !changedParts(listed, listed.sent).length;

/**
 * Returns the parts of an event that differ from all of the versions.
 * @param event in the time zone of the versions
 */
export function changedParts(event: Content, ...versions: string[]): EventPart[] {
  const [marks, others] = [marksOf(event), versions.map(version => version.split('.'))];
  return PARTS.filter((_, at) => others.every(other => other[at] !== marks[at]));
}

/** Normalises whitespace for comparison, because calendars trim and collapse it in the text that they are sent. */
export const words = (text = ''): string => text.replace(/\s+/g, ' ').trim();
