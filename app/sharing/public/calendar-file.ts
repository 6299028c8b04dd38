/** The iCalendar file that the crew page offers. Times have no zone: they mean local time wherever the shoot is. */
import { addDays, pad } from '../../core/base/dates';
import { icsFold, icsText } from '../../core/base/text';
import { slug } from '../../paperwork/slug';
import type { CrewDocument } from '../documents/crew';
import { isTime } from '../documents/rules';

const DAY_MINUTES = 24 * 60;
/** SEQUENCE is a signed 32-bit integer. */
const MAX_SEQUENCE = 2_147_483_647;

export const calendarFile = (doc: CrewDocument, pageUrl: string): File =>
  new File([ics(doc, pageUrl)], `${fileStem(doc.title)}.ics`, { type: 'text/calendar' });

/** A newer link for the same shoot has the same UID and a higher SEQUENCE, so calendars update the event. */
export function ics(doc: CrewDocument, pageUrl: string, now = Date.now()): string {
  const made = doc.made || now;
  const description = [
    doc.producer && `Producer: ${doc.producer}`,
    doc.call.general && `Call: ${doc.call.general}`,
    `Shoot info: ${pageUrl}`,
  ].filter(Boolean);
  return [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Zarn//Crew//EN',
    'BEGIN:VEVENT',
    `UID:crew-${doc.ref ? idWord(doc.ref) : `${idWord(doc.title)}-${doc.date}`}@zarn`,
    `DTSTAMP:${utc(now)}`,
    `SEQUENCE:${Math.floor(made / 1000) % MAX_SEQUENCE}`,
    `LAST-MODIFIED:${utc(made)}`,
    ...eventTimes(doc),
    `SUMMARY:${icsText(doc.title || 'Shoot')}`,
    doc.location.address && `LOCATION:${icsText(doc.location.address)}`,
    `DESCRIPTION:${icsText(description.join('\n'))}`,
    'END:VEVENT',
    'END:VCALENDAR',
  ]
    .filter(Boolean)
    .map(line => `${icsFold(line.replace(/[\r\n]+/g, ' '))}\r\n`)
    .join('');
}

function eventTimes({ date, endDate, call, ...doc }: CrewDocument): string[] {
  const lastDay = endDate || date;
  const start = minutesOf(call.general) ?? minutesOf(doc.start);
  if (start === undefined)
    return [`DTSTART;VALUE=DATE:${compact(date)}`, `DTEND;VALUE=DATE:${compact(addDays(lastDay, 1))}`];
  const end = minutesOf(call.wrap) ?? minutesOf(doc.end) ?? (endDate ? start : start + 60);
  // Of several days with an early end, the link doesn't say whether that is on the last morning or after a last night. The
  // event then ends on the last date that the link names.
  const overnight = !endDate && end <= start;
  return [
    `DTSTART:${localTime(date, start)}`,
    `DTEND:${localTime(lastDay, overnight ? end + DAY_MINUTES : end)}`,
  ];
}

/** Returns minutes since midnight, or undefined if the text isn't a time. Call times are free text, such as "TBC". */
function minutesOf(time: string): number | undefined {
  const [hours = 0, minutes = 0] = time.split(':').map(Number);
  return isTime(time) ? hours * 60 + minutes : undefined;
}

/**
 * Formats a day and a number of minutes as an iCalendar local time. Minutes beyond 24 hours roll over by calendar day,
 * so a daylight saving change that night doesn't shift the time.
 */
const localTime = (day: string, minutes: number): string =>
  `${compact(addDays(day, Math.floor(minutes / DAY_MINUTES)))}T${pad(Math.floor(minutes / 60) % 24)}${pad(minutes % 60)}00`;

const utc = (time: number): string => new Date(time).toISOString().replace(/[-:]|\.\d+/g, '');

const compact = (day: string): string => day.replaceAll('-', '');

/** Makes the file name from the title. `slug` keeps only a–z and digits, so a title with no a–z becomes "shoot". */
const fileStem = (title: string): string => (/[a-z]/i.test(title) ? slug(title, '') : 'shoot');

/**
 * Turns text into a part of the event's UID. Letters of any script are kept: otherwise two shoots with Japanese titles
 * on one day would get the same UID, and overwrite each other in the calendar.
 */
function idWord(text: string): string {
  const words = text.toLowerCase().match(/[\p{L}\p{M}\p{N}]+/gu) ?? ['shoot'];
  return Array.from(words.join('-')).slice(0, 40).join('');
}
