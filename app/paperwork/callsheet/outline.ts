/** The content of a call sheet in reading order. The document and the PDF both render this, so they can't disagree. */
import { mapsUrl } from '../../core/base/links';
import { VENUE_DETAILS } from '../../core/base/venue-details';
import type { CallSheetData } from './data';
import { kitCounts, multiDay, rentedLine, ruleLine } from './labels';
import { needsDayLabel, sceneDayLabel, sceneDays, sceneRow } from './scenes';
import type { TextField } from './stored-sheet';

/** `field` names the sheet's field that the editor offers in the block's place. */
export interface OutlineRow {
  type: 'row';
  label: string;
  text: string;
  field?: TextField;
  /** The web address that the text opens. Paper leaves such a row out. */
  href?: string;
}
export interface OutlineTable {
  type: 'table';
  name: keyof typeof COLUMNS;
  rows: string[][];
}
/** "day" labels a table, "typed" keeps its line breaks, and "list" is items joined by " · ". */
export type OutlineBlock =
  OutlineRow | OutlineTable | { type: 'day' | 'typed' | 'list'; text: string; field?: TextField };

export interface SheetSection {
  id: 'location' | 'schedule' | 'scenes' | 'crew' | 'contacts' | 'kit' | 'notes';
  title: string;
  /** Includes empty blocks, which the editor needs. Filter with `isShown`. */
  blocks: OutlineBlock[];
}

/** Each table's column titles, with their share of the page width in the PDF. */
export const COLUMNS = {
  schedule: { Time: 0.16, What: 0.84 },
  scenes: { Sc: 0.07, 'I/E': 0.08, Set: 0.48, Time: 0.15, Cast: 0.12, Pages: 0.1 },
  crew: { Name: 0.22, Role: 0.18, Call: 0.09, Phone: 0.2, Email: 0.31 },
  contacts: { Name: 0.4, Role: 0.35, Phone: 0.25 },
};

export const isShown = (block: OutlineBlock): boolean =>
  block.type === 'table' ? block.rows.length > 0 : !!block.text;

export function timeBoxes({ cs, generalCall, wrap, sun, sunTime }: CallSheetData): OutlineRow[] {
  const boxes = [
    row('General call', generalCall, 'generalCall'),
    row('Lunch', cs.lunch, 'lunch'),
    row('Wrap', wrap, 'wrap'),
  ];
  if (cs.include.sun && sun)
    boxes.push(row('Sunrise', sunTime(sun.sunrise)), row('Sunset', sunTime(sun.sunset)));
  return boxes;
}

/** All seven sections. One that is switched off has no blocks. */
export function outline(data: CallSheetData): SheetSection[] {
  const { include } = data.cs;
  return [
    { id: 'location', title: 'Location', blocks: [...venueRows(data), mapRow(data.address)] },
    { id: 'schedule', title: 'Schedule', blocks: schedule(data) },
    { id: 'scenes', title: 'Scenes', blocks: include.scenes ? scenes(data) : [] },
    { id: 'crew', title: 'Crew', blocks: [crew(data)] },
    { id: 'contacts', title: 'On set / contacts', blocks: include.contacts ? contacts(data) : [] },
    { id: 'kit', title: 'Kit', blocks: include.kit ? kit(data) : [] },
    { id: 'notes', title: 'Day notes', blocks: dayNotes(data) },
  ];
}

export const venueRows = ({ v, cs, address }: CallSheetData): OutlineRow[] => [
  row('Venue', v?.name),
  row('Address', address),
  ...VENUE_DETAILS.map(({ key, label }) => row(label, v?.[key])),
  row('Venue rules', cs.include.rules ? ruleLine(v?.rules) : ''),
];

/** The booking's own notes, unless they are switched off or repeat the sheet's instructions. */
export const bookingNotes = ({ b: { notes = '' }, cs }: CallSheetData): string =>
  cs.include.notes && notes !== cs.notes ? notes : '';

/** The time zone that the sun times are in, with a warning if the venue is in another one. Usually empty. */
export const zoneRemark = ({ sunZone, venueInOtherZone }: CallSheetData): string =>
  sunZone && venueInOtherZone ? `${sunZone}, not the venue’s local time` : sunZone;

const row = (label: string, text = '', field?: TextField): OutlineRow => ({
  type: 'row',
  label,
  text,
  field,
});

const table = (name: OutlineTable['name'], rows: string[][]): OutlineTable => ({ type: 'table', name, rows });

const mapRow = (address: string): OutlineRow => ({
  ...row('Map', address && 'Open the map'),
  href: mapsUrl(address),
});

const schedule = ({ b, days, schedule, dateText }: CallSheetData): OutlineBlock[] =>
  days.flatMap((day): OutlineBlock[] => {
    const lines = multiDay(b) ? schedule.filter(({ date }) => date === day) : schedule;
    return [
      { type: 'day', text: multiDay(b) && lines.length ? dateText(day) : '' },
      table(
        'schedule',
        lines.map(({ time, item = '' }) => [time || '—', item]),
      ),
    ];
  });

function scenes({ b, dateText }: CallSheetData): OutlineBlock[] {
  const { days, cast, castLine } = sceneDays(b);
  const labelled = needsDayLabel(days, multiDay(b));
  return [
    ...days.flatMap((day): OutlineBlock[] => [
      { type: 'day', text: labelled ? sceneDayLabel(day, dateText) : '' },
      table(
        'scenes',
        day.scenes.map(scene => sceneRow(scene, cast)),
      ),
    ]),
    row('Cast', castLine),
  ];
}

const crew = (data: CallSheetData): OutlineTable =>
  table(
    'crew',
    data.crew.map(({ name = '', role, call, phone = '', email = '' }) => [
      name,
      role || 'crew',
      call,
      phone,
      email,
    ]),
  );

/** Name, role and phone of each of the client's contacts. One with none of the three is left out. */
export const stakeholderRows = ({ b: { stakeholders = [] } }: CallSheetData): string[][] =>
  stakeholders
    .map(({ name = '', role = '', phone = '' }) => [name, role, phone])
    .filter(cells => cells.some(Boolean));

const contacts = (data: CallSheetData): OutlineBlock[] => [
  table('contacts', stakeholderRows(data)),
  { type: 'typed', text: data.cs.attendees, field: 'attendees' },
  row('Producer', data.producerLine),
  row('Emergency contact', data.cs.emergency, 'emergency'),
];

const kit = (data: CallSheetData): OutlineBlock[] => [
  { type: 'list', text: kitCounts(data.kit) },
  row('Rented', rentedLine(data.hires)),
];

const dayNotes = (data: CallSheetData): OutlineBlock[] => [
  row('Golden hour', goldenHour(data)),
  row('Weather', data.cs.weather, 'weather'),
  row('Dress code / bring', data.cs.dress, 'dress'),
  row('Breaks', data.breaks),
  { type: 'typed', text: data.cs.notes, field: 'notes' },
  { type: 'typed', text: bookingNotes(data) },
];

function goldenHour(data: CallSheetData): string {
  const { cs, sun, sunTime } = data;
  if (!cs.include.sun || !sun) return '';
  const zone = zoneRemark(data);
  return `ends ${sunTime(sun.goldenHourEnd)}, from ${sunTime(sun.goldenHour)}${zone && ` (sun times in ${zone})`}`;
}
