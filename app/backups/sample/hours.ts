/** Sample shifts over the last weeks, to fill the hours chart. */
import { addDays, parseISO } from '../../core/base/dates';
import type { Shift } from '../../core/store/model';
import type { SampleBookings } from './bookings';

const HOUR = 3_600_000;
const MINUTE = 60_000;

/** Each row: days ago, start hour, end hour, and break minutes. */
const WORKED: [job: keyof SampleBookings, ago: number, from: number, to: number, pause: number][] = [
  ['pottery', 4, 8, 16, 30],
  ['headshots', 12, 7, 18, 45],
  ['festival', 20, 10, 24, 60],
  ['festival', 19, 10, 22, 45],
  ['mewsHouse', 33, 8, 13, 15],
  ['headshots', 26, 9, 19, 30],
  ['mewsHouse', 40, 8, 17, 30],
  ['pottery', 47, 9, 18, 45],
  ['festival', 54, 10, 21, 60],
  ['headshots', 61, 8, 16, 30],
  ['mewsHouse', 68, 9, 14, 15],
  ['pottery', 75, 8, 19, 45],
];

export const sampleShifts = (today: string, bookings: SampleBookings): Omit<Shift, 'id'>[] =>
  WORKED.map(([job, ago, from, to, pause]) => {
    const date = addDays(today, -ago);
    const start = parseISO(date).setHours(from);
    const rest = start + 4 * HOUR;
    return {
      bookingId: bookings[job].id,
      date,
      start,
      end: start + (to - from) * HOUR,
      breaks: [{ start: rest, end: rest + pause * MINUTE }],
      updatedAt: start,
    };
  });
