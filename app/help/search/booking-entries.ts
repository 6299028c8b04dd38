/** The index entries of each booking: the booking itself, its documents, its call sheet and its stripboard. */
import { boardOf, ieOf, isBreak, isScene } from '../../bookings/board';
import { hiredPeople, rentalsOf } from '../../bookings/lists/lines';
import { typeLabel } from '../../bookings/workflow/job-types';
import { count, groupBy } from '../../core/base/text';
import { db } from '../../core/store/database';
import type { Booking, SceneStrip, Shift } from '../../core/store/model';
import { editDaysOf, endOf } from '../../core/store/queries';
import { sheetState, STATE_LABEL } from '../../paperwork/callsheet/state';
import { sheetOf } from '../../paperwork/callsheet/stored-sheet';
import { KINDS, type MoneyKind } from '../../paperwork/document/snapshot';
import { billedName } from '../../paperwork/money/client-copy';
import { methodLabel } from '../../paperwork/money/payment-methods';
import { entry, field, type AddEntry, type SearchEntry, type SearchField } from './entry';
import { indexById, searchableDay, joinTexts, withPrefix, shortDay } from './texts';

/**
 * Hands `add` up to five entries for each booking, one callback apiece, so that a damaged call
 * sheet does not take the booking or its invoice out of the index. Bookings hold only the ids of
 * crew, kits, equipment and venues, so the lookups are built once, before the loop, instead of
 * searching the lists again for each booking.
 */
export function bookingEntries(add: AddEntry): void {
  const crew = indexById(db.crew);
  const kits = indexById(db.kits);
  const gear = indexById(db.gear);
  const venues = indexById(db.venues);
  const shifts = groupBy(db.shifts, ({ bookingId }) => bookingId);

  /** The fields for the crew and equipment of a booking. */
  const referred = (booking: Booking): (SearchField | null)[] => [
    ...(booking.crew ?? []).map(id =>
      field('Crew', joinTexts(crew.get(id)?.name, crew.get(id)?.role), 15, { at: 'bk-crew' }),
    ),
    ...(booking.kits ?? []).map(id => field('Kit', kits.get(id)?.name, 12, { at: 'bk-kit' })),
    ...(booking.gear ?? []).map(id => field('Equipment', gear.get(id)?.name, 12, { at: 'bk-kit' })),
  ];

  for (const booking of db.bookings) {
    const venue = venues.get(booking.venueId ?? '')?.name;
    // `referred` is called inside the callback, so an exception there is caught along with the
    // rest of this entry. A kit or an item of equipment that no longer exists has no name, and
    // `field` turns that into null.
    add(() => bookingEntry(booking, venue, shifts.get(booking.id) ?? [], referred(booking)));
    add(() => documentEntry(booking, 'quote'));
    add(() => documentEntry(booking, 'invoice'));
    add(() => callSheetEntry(booking));
    add(() => stripboardEntry(booking));
  }
}

/**
 * Dates in the form "YYYY-MM-DD" sort correctly as text. An end that is the same as the start, or
 * before it, shows the start alone.
 */
const spanOf = (booking: Booking): string =>
  endOf(booking) > booking.date
    ? `${shortDay(booking.date)} → ${shortDay(endOf(booking))}`
    : shortDay(booking.date);

/**
 * Makes one field for each text, with the title weighing most, at 100. Missing lists count as
 * empty, and `entry` drops the null fields, so a sparse booking needs no special care. `at` names
 * the block of the booking that holds the text. A phone number is given twice: within the text,
 * and as `tel`, from which `field` keeps the digits, so "555-01 00" becomes "5550100". Inside the
 * callbacks, `title`, `status` and `date` belong to the licence, deliverable or edit day, not to
 * the booking.
 */
function bookingEntry(
  booking: Booking,
  venue: string | undefined,
  shifts: readonly Shift[],
  referred: (SearchField | null)[],
): SearchEntry | null {
  const { id, title, client, status, type, date, endDate, address } = booking;
  return entry(
    {
      group: 'bookings',
      kind: 'booking',
      id,
      icon: '📅',
      title,
      meta: joinTexts(spanOf(booking), client, status),
      day: date,
    },
    field('Project', title, 100, { shown: true }),
    field('Client', client, 70, { shown: true }),
    field('Stage', status, 40, { shown: true }),
    field('Job type', type && typeLabel(type), 35),
    field('Date', joinTexts(searchableDay(date), searchableDay(endDate)), 30),
    field('Address', address, 45),
    field('Venue', venue, 30),
    ...(booking.stakeholders ?? []).map(({ name, role, phone, email }) =>
      field('Contact', joinTexts(name, role, phone, email), 55, { at: 'bk-stakeholders', tel: phone }),
    ),
    ...hiredPeople(booking).map(({ name, role, phone, email, notes }) =>
      field('Hired', joinTexts(name, role, phone, email, notes), 45, { at: 'bk-hires', tel: phone }),
    ),
    ...rentalsOf(booking).map(({ item, from }) =>
      field('Rented', joinTexts(item, from), 45, { at: 'bk-rentals' }),
    ),
    ...(booking.shots ?? []).map(({ text }) => field('Shot', text, 30, { at: 'bk-shots' })),
    ...(booking.deliverables ?? []).map(({ name, duration, status, link }) =>
      field('Deliverable', joinTexts(name, duration, status, link), 40, { at: 'bk-deliverables' }),
    ),
    ...(booking.licences ?? []).map(({ kind, title, licence, source }) =>
      field('Licence', joinTexts(kind, title, licence, source), 40, { at: 'bk-licences' }),
    ),
    ...(booking.media ?? []).map(({ label }) => field('Card', label, 30, { at: 'bk-media' })),
    ...(booking.budget?.lines ?? []).map(({ desc, cat, supplier }) =>
      field('Budget', joinTexts(desc, cat, supplier), 30, { at: 'bk-budget' }),
    ),
    ...(booking.extraChecks ?? []).map(({ text }) => field('Checklist', text, 25, { at: 'bk-work' })),
    ...editDaysOf(booking).map(({ date, start, end }) =>
      field('Edit day', joinTexts(searchableDay(date), start && `${start}–${end ?? ''}`), 30),
    ),
    field('Break terms', booking.breakNote, 20),
    ...shifts.map(({ note }) => field('Hours', note, 15)),
    ...referred,
    field('Notes', booking.notes, 20),
  );
}

/** The fields by which every document of a booking can be found. */
const aboutJob = ({ title, client }: Booking): (SearchField | null)[] => [
  field('Project', title, 60, { shown: true }),
  field('Client', client, 45, { shown: true }),
];

/**
 * Covers quotes and invoices alike, since `kind` is also the name of the booking's property. The
 * entry carries the booking's id, so only `kind` tells the two apart. A document without a date is
 * placed by the date of the booking.
 */
function documentEntry(booking: Booking, kind: MoneyKind): SearchEntry | null {
  const document = booking[kind];
  if (!document) return null;
  const { id, title, client } = booking;
  const { number, date, due, until, status, notes, lines = [], payments = [] } = document;
  // Without a number, the trim leaves just the label, with no space behind it.
  const name = `${KINDS[kind].label} ${number ?? ''}`.trim();
  // The document may be billed to someone other than the client. In that case the client gets a
  // field too, at 30 against 45 for the recipient, so either name finds it. If they are the same,
  // the name is not listed twice.
  const recipient = recipientOf(booking);
  return entry(
    {
      group: 'money',
      kind,
      id,
      icon: kind === 'quote' ? '🧾' : '💰',
      title: name,
      meta: joinTexts(title, recipient, status, shortDay(date)),
      day: date || booking.date,
    },
    field('Number', name, 100, { shown: true }),
    field('Project', title, 60, { shown: true }),
    field('Client', recipient, 45, { shown: true }),
    recipient === client ? null : field('Client on the booking', client, 30),
    field('Status', status, 40, { shown: true }),
    field('Date', joinTexts(searchableDay(date), searchableDay(due), searchableDay(until)), 25),
    ...lines.map(({ desc }) => field('Line', desc, 40)),
    ...payments.map(({ method, note, date }) =>
      field('Payment', joinTexts(methodLabel(method), note, searchableDay(date)), 25),
    ),
    field('Notes', notes, 20),
  );
}

function recipientOf(booking: Booking): string | undefined {
  try {
    return billedName(booking);
  } catch {
    // Damaged details of a shared link must not hide the document.
    return booking.client;
  }
}

/**
 * Collects the sheet's own texts first and adds the project and client only at the end. The
 * emergency contact is a single free text, so it also serves as its own `tel`: "Set medic
 * 555-0100" can be found by "5550100".
 */
function callSheetEntry(booking: Booking): SearchEntry | null {
  if (!booking.callSheet) return null;
  const { schedule, attendees, notes, emergency, dress, lunch, weather } = sheetOf(booking);
  const own = [
    ...schedule.map(({ time, item }) => field('Schedule', [time, item].filter(Boolean).join(' '), 45)),
    field('On set', attendees, 35),
    field('Instructions', notes, 35),
    field('Emergency contact', emergency, 35, { tel: emergency }),
    field('Dress code / bring', dress, 25),
    field('Lunch', lunch, 20),
    field('Weather', weather, 20),
  ];
  // Must look at `own` alone. The fields from `aboutJob` nearly always have text, so with them
  // included, a blank call sheet would turn up under every search for its project.
  if (!own.some(Boolean)) return null;
  const state = sheetState(booking);
  return entry(
    {
      group: 'callsheets',
      kind: 'callsheet',
      id: booking.id,
      icon: '📋',
      title: booking.title,
      meta: joinTexts('Call sheet', spanOf(booking), state !== 'none' && STATE_LABEL[state]),
      day: booking.date,
    },
    ...aboutJob(booking),
    ...own,
  );
}

/**
 * Each scene and banner keeps its strip's id as `at`, so that a result can lead to that strip.
 * Breaks give null, and an empty cast joins to an empty text, which gives null as well. A board
 * with nothing but breaks therefore gets no entry.
 */
function stripboardEntry(booking: Booking): SearchEntry | null {
  if (!booking.board?.list) return null;
  const { list, cast } = boardOf(booking);
  const own = [
    ...list.map(strip =>
      isScene(strip)
        ? field('Scene', sceneText(strip), 40, { at: strip.id })
        : isBreak(strip)
          ? null
          : field('Banner', strip.text, 25, { at: strip.id }),
    ),
    field('Cast', cast.join(', '), 30),
  ];
  if (!own.some(Boolean)) return null;
  // Only scenes are counted in the second line: three scenes, a banner and a break make a count of
  // 3.
  return entry(
    {
      group: 'strips',
      kind: 'strips',
      id: booking.id,
      icon: '🎬',
      title: booking.title,
      meta: joinTexts('Stripboard', count(list.filter(isScene).length, 'scene'), spanOf(booking)),
      day: booking.date,
    },
    ...aboutJob(booking),
    ...own,
  );
}

/**
 * Puts all the texts of a scene into one field, unlike a booking, whose texts get a field each.
 * The caller can then give the whole strip one weight and one spot.
 */
const sceneText = (strip: SceneStrip): string =>
  joinTexts(
    withPrefix('Scene ', strip.scene),
    `${ieOf(strip)} ${strip.set}`,
    strip.tod,
    strip.desc,
    strip.cast.join(', '),
    strip.notes,
  );
