/** Gathers everything a call sheet shows. Every form of the sheet, and the crew link, reads it from here. */
import { ownCallTime, crewStateOf, type Person } from '../../bookings/lists/confirmation';
import { hiredPeople, rentalsOf } from '../../bookings/lists/lines';
import { ISO_DAY, fmtLong, fmtTime, noonOf } from '../../core/base/dates';
import { by, joinWithDots, typedLines } from '../../core/base/text';
import { byId, db } from '../../core/store/database';
import type { Booking, Profile, Rental, ScheduleLine, Venue } from '../../core/store/model';
import { usedQty } from '../../core/store/queries';
import { locationFor, type FieldLocation } from '../../field/location';
import { getTimes } from '../../field/sun';
import { sunClock } from '../../field/sun-clock';
import { multiDay } from './labels';
import { isFilled, sheetOf, type FullCallSheet } from './stored-sheet';

interface CalledPerson extends Person {
  /** The person's own call time, else the general call. */
  call: string;
  hired?: true;
}

export interface CallSheetData {
  b: Booking;
  p: Profile;
  v: Venue | undefined;
  cs: FullCallSheet;
  /** The booking's crew, then its hired people. Anyone who declined is left out. */
  crew: CalledPerson[];
  /** Units booked per equipment category, in the order the categories first occur. */
  kit: Map<string, number>;
  /** The rented equipment. */
  hires: readonly Rental[];
  /** The venue's coordinates, else this device's saved location. */
  loc: FieldLocation | null;
  atVenue: boolean;
  /** Sun times of the first shoot day. */
  sun: ReturnType<typeof getTimes> | null;
  sunTime: (when: Date) => string;
  /** The device's time zone, if the venue is far enough away that the sun times need to name it. */
  sunZone: string;
  /** Whether the venue is so far away that it must be in another time zone than `sunZone`. */
  venueInOtherZone: boolean;
  address: string;
  /** The filled lines, sorted. `date` is empty on a one-day booking. */
  schedule: (ScheduleLine & { date: string })[];
  /** The days that the schedule is grouped by. */
  days: string[];
  /** Writes a day in full. */
  dateText: typeof fmtLong;
  producer: string;
  producerLine: string;
  generalCall: string;
  wrap: string;
  /** The crew link's import parses this text, so its form must not change. */
  breaks: string;
}

/** The editor passes its unsaved sheet and call times. Other callers pass only the booking. */
export function callSheetData(
  b: Booking,
  cs: FullCallSheet = sheetOf(b),
  crewCall = b.crewCall,
): CallSheetData {
  const p = db.profile;
  const v = byId('venues', b.venueId);
  const generalCall = cs.generalCall || b.start || '';
  const producer = joinWithDots(p.name, p.business) || 'Zarn';
  const schedule = sortedSchedule(b, cs, generalCall);
  return {
    b,
    p,
    v,
    cs,
    crew: peopleOf(b).map(person => ({
      ...person,
      call: ownCallTime({ crewCall }, person.id) || generalCall,
    })),
    kit: kitOf(b),
    hires: rentalsOf(b),
    ...sunOf(b),
    address: typedLines(b.address || v?.address).join(', '),
    schedule,
    days: multiDay(b) ? [...new Set([b.date, ...schedule.map(({ date }) => date)])].sort() : [b.date],
    dateText: fmtLong,
    producer,
    producerLine: joinWithDots(producer, p.phone, p.email),
    generalCall,
    wrap: cs.wrap || b.end || '',
    breaks: joinWithDots(!!Number(b.breakMinutes) && `${b.breakMinutes} min approved`, b.breakNote),
  };
}

const peopleOf = (booking: Booking): Omit<CalledPerson, 'call'>[] =>
  [
    ...(booking.crew ?? []).flatMap(id => byId('crew', id) ?? []),
    ...hiredPeople(booking).map(({ id, name, role, phone, email }) => ({
      id,
      name,
      role,
      phone,
      email,
      hired: true as const,
    })),
  ].filter(({ id }) => crewStateOf(booking, id).state !== 'declined');

function kitOf(booking: Booking): Map<string, number> {
  const kit = new Map<string, number>();
  for (const id of booking.gear ?? []) {
    const item = byId('gear', id);
    if (!item) continue;
    const category = item.category || 'Other';
    kit.set(category, (kit.get(category) ?? 0) + usedQty(booking, id));
  }
  return kit;
}

function sunOf(
  booking: Booking,
): Pick<CallSheetData, 'loc' | 'atVenue' | 'sun' | 'sunTime' | 'sunZone' | 'venueInOtherZone'> {
  const loc = locationFor(booking);
  const noon = noonOf(booking.date);
  const clock = loc?.venue && sunClock(noon, loc.lon);
  return {
    loc,
    atVenue: !!clock,
    sun: loc && getTimes(noon, loc.lat, loc.lon),
    sunTime: clock?.fmt ?? fmtTime,
    sunZone: clock?.zone ?? '',
    venueInOtherZone: !!clock?.otherZone,
  };
}

/** The hour by which every night shoot is over. Later in the morning, people prepare for the evening's call. */
const NIGHT_ENDS = 8;
/** On the first day, a line in the night that is this many hours before the call can only be on the next morning. */
const NIGHT_GAP = 8;

/** A line keeps a date outside the shoot days, such as a set-up on the evening before. */
function sortedSchedule(booking: Booking, sheet: FullCallSheet, call: string): CallSheetData['schedule'] {
  const dayOf = ({ date = '' }: ScheduleLine): string => {
    if (!multiDay(booking)) return '';
    return ISO_DAY.test(date) ? date : booking.date;
  };
  const followsMidnight = ({ time }: ScheduleLine): boolean =>
    !!time && hoursOf(time) < NIGHT_ENDS && hoursOf(call) - hoursOf(time) > NIGHT_GAP;
  const lines = sheet.schedule.filter(isFilled).map(line => ({ ...line, date: dayOf(line) }));
  // On a night shoot of several days, 00:30 can be listed under the evening before or under its own date. The first day
  // tells which: nothing happens on it before the call.
  const firstDay = multiDay(booking) ? booking.date : '';
  const nightsStayWhole = lines.some(line => line.date === firstDay && followsMidnight(line));
  return lines.sort(
    by(line => `${line.date} ${nightsStayWhole && followsMidnight(line) ? 1 : 0}${line.time ?? ''}`),
  );
}

/** "07:30" is 7.5. NaN if there is no time. */
const hoursOf = (time: string): number => parseInt(time, 10) + Number(time.slice(3)) / 60;
