/**
 * Writes the crew document for a booking. Every field is copied by name, and records are never spread: prices, rates,
 * values and private notes sit in the same records, and must not reach the link.
 */
import {
  boardPlan,
  fmtEighths,
  ieOf,
  isScene,
  stripClass,
  stripTimeOfDay,
  type PlanDay,
} from '../../bookings/board';
import { baseType, TYPES } from '../../bookings/workflow/job-types';
import { joinWithDots } from '../../core/base/text';
import { eachVenueDetail } from '../../core/base/venue-details';
import { byId } from '../../core/store/database';
import type { Booking } from '../../core/store/model';
import { current, endOf, usedQty } from '../../core/store/queries';
import { callSheetData } from '../../paperwork/callsheet/data';
import type { CrewDocument, SentCrew, SharedDay, SharedStrip } from '../documents/crew';
import { isDate, VERSION } from '../documents/rules';
import { savedLinkParts, type CrewLinkParts } from './crew-parts';
import { linkTo } from './link';

/**
 * Serves both as the fields copied for a person and as the test of whether a client contact has
 * anything worth sending.
 */
const CONTACT = ['name', 'role', 'phone', 'email'] as const;

/**
 * Being async, it turns the date error and a link that is too long into rejections, which the crew
 * sheet catches in one place.
 */
export async function crewLink(booking: Booking, parts: CrewLinkParts): Promise<string> {
  // Built before anything is awaited, so the document holds the booking as it was when the call
  // was made.
  const doc = crewSnapshot(booking, parts);
  // A date input accepts a mistyped year such as 0026, but recipients would see a link with that date as damaged.
  if (!isDate(doc.date)) throw new Error('Check the booking’s start date, and its year.');
  return linkTo(doc, 'Untick the scenes, the shot list or the equipment list.');
}

/**
 * An unticked part spreads `false`, which adds no key, so the document lacks that part altogether.
 * Venue rules are the exception: they sit inside `location` and become ''. Without `parts`, the
 * choice last saved on this device applies.
 */
export function crewSnapshot(given: Booking, parts = savedLinkParts()): SentCrew {
  const booking = current(given);
  // `data` gathers whatever else the call sheet holds, so it must not be spread into the result.
  // Only the fields picked from it by name below are sent.
  const { p: profile, v: venue, cs: sheet, ...data } = callSheetData(booking);
  // Sent as `endDate` only if it is later than the start. A shoot from 3 to 5 June sends the 5th,
  // and one on 3 June alone sends ''.
  const lastDay = endOf(booking);
  return {
    v: VERSION,
    kind: 'crew',
    made: Date.now(),
    // The practice job has the same id on every device.
    ref: booking.practice ? '' : booking.id,
    ...texts(booking, ['title', 'date', 'start', 'end']),
    type: TYPES.find(([key]) => key === baseType(booking.type))?.[1] ?? '',
    endDate: lastDay > booking.date ? lastDay : '',
    producer: joinWithDots(profile.name, profile.business, profile.phone, profile.email),
    by: texts(profile, ['name', 'business', 'phone', 'email']),
    call: {
      general: data.generalCall,
      wrap: data.wrap,
      breaks: data.breaks,
      ...texts(sheet, ['lunch', 'dress', 'weather', 'emergency']),
    },
    location: {
      venue: venue?.name ?? '',
      address: data.address,
      ...eachVenueDetail(({ key }) => venue?.[key] ?? ''),
      rules: (parts.rules && venue?.rules) || '',
    },
    schedule: data.schedule.map(line => texts(line, ['date', 'time', 'item'])),
    ...(parts.client && texts(booking, ['client'])),
    ...(parts.crew && { crew: data.crew.map(person => texts(person, [...CONTACT, 'call'])) }),
    ...(parts.contacts && {
      contacts: (booking.stakeholders ?? [])
        .filter(person => CONTACT.some(key => person[key]))
        .map(person => texts(person, CONTACT)),
      onSet: sheet.attendees ?? '',
    }),
    ...(parts.scenes && { scenes: shootingDays(booking) }),
    ...(parts.shots && {
      shots: (booking.shots ?? []).map(shot => ({ ...texts(shot, ['text']), done: !!shot.done })),
    }),
    ...(parts.kit && { kit: equipment(booking) }),
    ...(parts.deliverables && {
      deliverables: (booking.deliverables ?? []).map(line =>
        texts(line, ['name', 'duration', 'due', 'status']),
      ),
    }),
    ...(parts.notes && texts(sheet, ['notes'])),
  };
}

/** Copies the named fields, with '' for missing ones. */
const texts = <Key extends string>(
  record: Partial<Record<NoInfer<Key>, string>> | undefined,
  keys: readonly Key[],
): Record<Key, string> =>
  Object.fromEntries(keys.map(key => [key, record?.[key] ?? ''])) as Record<Key, string>;

/**
 * Days without scenes are left out, but the others keep their own `n`. If day 2 of three has no
 * scenes, the recipient gets days 1 and 3.
 */
const shootingDays = (booking: Booking): SharedDay[] =>
  boardPlan(booking)
    .days.filter(day => day.scenes > 0)
    .map(({ n, date, eighths, items }) => ({ n, date, pages: fmtEighths(eighths), items: items.map(strip) }));

/**
 * Anything on the board that isn't a scene is reduced to its text as a banner. For a scene, the
 * named fields and a new cast array are written, so other fields of the strip stay behind.
 */
const strip = (item: PlanDay['items'][number]): SharedStrip =>
  isScene(item)
    ? {
        ...texts(item, ['scene', 'set', 'desc']),
        ie: ieOf(item),
        tod: stripTimeOfDay(item),
        cast: [...item.cast],
        pages: fmtEighths(item.eighths),
        kind: stripClass(item),
      }
    : { banner: item.text };

/**
 * Sends the quantity this booking uses, with the item's name and category only. Serial numbers and
 * values are in the same record and are not copied.
 */
const equipment = (booking: Booking): CrewDocument['kit'] =>
  (booking.gear ?? []).flatMap(id => {
    // An id whose item no longer exists yields an empty array, which `flatMap` removes, so the
    // list has no blank rows.
    const item = byId('gear', id);
    return item ? { name: item.name ?? '', cat: item.category ?? '', qty: usedQty(booking, id) } : [];
  });
