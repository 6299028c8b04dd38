/** The call sheet as plain text, for e-mail, the share sheet and the clipboard. */
import { fmtShort } from '../../core/base/dates';
import { joinWithDots } from '../../core/base/text';
import type { Booking } from '../../core/store/model';
import { callSheetData, type CallSheetData } from './data';
import { dateLabel, kitCounts, rentedLine } from './labels';
import { bookingNotes, stakeholderRows, venueRows, zoneRemark } from './outline';
import { sceneDayLabel, sceneDays, sceneRow } from './scenes';

/** Returns one paragraph's lines. Empty lines are dropped, and so is a paragraph without any. */
type Paragraph = (data: CallSheetData) => string[];

/**
 * Collects the data once and hands it to each paragraph in turn. Empty strings are filtered out
 * twice, first as lines and then as paragraphs, so a paragraph can return "" or an empty list for
 * what it lacks without leaving a gap.
 */
export function callSheetText(booking: Booking): string {
  const data = callSheetData(booking);
  // The scenes can run to pages, so they come after the phone numbers that someone may need in a hurry.
  return [head, location, schedule, sunAndWeather, crew, contacts, kit, onTheDay, notes, scenes, footer]
    .map(paragraph => paragraph(data).filter(Boolean).join('\n'))
    .filter(Boolean)
    .join('\n\n');
}

/**
 * An empty value comes back as "", which `callSheetText` drops, so no label stands without its
 * text.
 */
const labelled = (label: string, value: string): string => value && `${label}: ${value}`;

/**
 * Looks for a line with text before adding the heading, since the heading alone would survive the
 * filter. A list such as ["", "Rented: Hazer"] still gets one.
 */
const headed = (heading: string, lines: string[]): string[] =>
  lines.some(Boolean) ? [heading, ...lines] : [];

/**
 * A sheet at version 0, the default, shows no version.
 */
const head: Paragraph = ({ b, cs, generalCall, wrap }) => [
  `CALL SHEET — ${b.title ?? ''}${b.client ? ` (${b.client})` : ''}`,
  `${dateLabel(b)}${cs.version ? `  ·  v${cs.version}` : ''}`,
  labelled('General call', generalCall),
  labelled('Lunch', cs.lunch),
  labelled('Wrap (planned)', wrap),
];

/**
 * The heading doesn't go through `headed`, so it stays even when no venue is set.
 */
const location: Paragraph = data => [
  'LOCATION',
  ...venueRows(data).map(({ label, text }) => labelled(label, text)),
  labelled('Breaks', data.breaks),
];

/**
 * Without a date the line starts with a space, which `trim` removes: " 07:30  Crew call" becomes
 * "07:30  Crew call". A line without a time gets a dash in its place.
 */
const schedule: Paragraph = data =>
  headed(
    'SCHEDULE',
    data.schedule.map(({ date, time, item = '' }) =>
      `${date && fmtShort(date)} ${time || '—'}  ${item}`.trim(),
    ),
  );

/**
 * The weather stands outside `headed`, so it is written even when the sun times are switched off.
 */
const sunAndWeather: Paragraph = data => [
  ...headed('SUN', [sunLine(data)]),
  labelled('Weather', data.cs.weather),
];

function sunLine(data: CallSheetData): string {
  const { cs, sun, sunTime } = data;
  // The "" makes `headed` leave out the SUN heading as well.
  if (!cs.include.sun || !sun) return '';
  const zone = zoneRemark(data);
  return joinWithDots(
    `Sunrise ${sunTime(sun.sunrise)}`,
    `Golden hour ends ${sunTime(sun.goldenHourEnd)}`,
    `Golden hour from ${sunTime(sun.goldenHour)}`,
    `Sunset ${sunTime(sun.sunset)}${zone && ` (${zone})`}`,
  );
}

const crew: Paragraph = data => {
  const people = data.crew.map(({ name = '', role, call, phone, email }) =>
    joinWithDots(`${name} — ${role || 'crew'}`, call && `call ${call}`, phone, email),
  );
  // Joining an empty crew gives "", which brings in the fallback text.
  return ['CREW', people.join('\n') || '(no crew assigned)'];
};

/**
 * The flag covers the attendees too, but not the emergency contact, which `onTheDay` writes.
 */
const contacts: Paragraph = data =>
  data.cs.include.contacts
    ? headed('ON SET / CONTACTS', [
        ...stakeholderRows(data).map(cells => joinWithDots(...cells)),
        data.cs.attendees,
      ])
    : [];

const kit: Paragraph = data =>
  data.cs.include.kit ? headed('KIT', [kitCounts(data.kit), labelled('Rented', rentedLine(data.hires))]) : [];

/** The emergency contact is written even when the contacts are switched off. */
const onTheDay: Paragraph = ({ cs }) => [
  labelled('Dress code / bring', cs.dress),
  labelled('Emergency contact', cs.emergency),
];

/**
 * `bookingNotes` leaves out booking notes that only repeat the sheet's own.
 */
const notes: Paragraph = data => headed('NOTES', [data.cs.notes, bookingNotes(data)]);

const scenes: Paragraph = ({ b, cs }) => {
  if (!cs.include.scenes) return [];
  const { days, cast, castLine } = sceneDays(b);
  // Puts each day's label before its scenes, in one flat list.
  const lines = days.flatMap(day => [
    sceneDayLabel(day),
    ...day.scenes.map(scene => {
      // The names follow the order of the tuple that `sceneRow` returns, so a change of order
      // there has to be made here too.
      const [number, ie, set, time, playing, pages] = sceneRow(scene, cast);
      // A scene without cast gives "" for `playing`, which leaves out the whole "Cast" part.
      return `Sc ${number || '—'}  ${ie}  ${set} — ${time}  ${pages} pg${playing && `  Cast ${playing}`}`;
    }),
  ]);
  return headed('SCENES', [...lines, labelled('Cast', castLine)]);
};

const footer: Paragraph = ({ producerLine }) => [`Produced by ${producerLine}`];
