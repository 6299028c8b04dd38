/** Renders a shoot for the cast and crew. */
import { fmtLong, fmtShort } from '../../core/base/dates';
import { h, type Child } from '../../core/base/element';
import { facts } from '../../core/base/facts';
import { mapsUrl, OUTSIDE_LINK } from '../../core/base/links';
import { by, groupBy } from '../../core/base/text';
import { VENUE_DETAILS } from '../../core/base/venue-details';
import { CHECK_NOTICE } from '../../paperwork/callsheet/check-notice';
import type { CrewDocument, SharedPerson, SharedStrip } from '../documents/crew';
import { fromLine, producerOf } from '../documents/sender';
import { byCategory, details, factsLine, mailLink, note, phoneLink, section, withQty } from './paper';

/** Above this many strips, shots and items, the browser lays out only the lists that are in view. */
const LONG_ROWS = 500;

/**
 * A section without content disappears together with its heading, because `section` returns null
 * when no nodes are left. The helpers below therefore return a falsy value or an empty array when
 * they have nothing to show; an empty wrapper element would count as content and keep the heading.
 */
export function crewPaper(doc: CrewDocument): HTMLElement {
  // The sum starts with shots and kit, then adds each day's strips: 30 shots, 70 items and two
  // days of 250 strips make 600, which is above `LONG_ROWS`. Crew and schedule rows don't count.
  const rows = doc.scenes.reduce((sum, day) => sum + day.items.length, doc.shots.length + doc.kit.length);
  // A missing end date is filtered out before formatting, so a one-day shoot shows one date
  // without an arrow.
  const dates = [doc.date, doc.endDate].filter(Boolean).map(fmtLong).join(' → ');
  // The time is shown in the reader's own locale and time zone, which can differ from the
  // sender's.
  const sent = doc.made
    ? `Sent ${new Date(doc.made).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' })}. `
    : '';
  return h(
    'article',
    { class: rows > LONG_ROWS ? 'paper long' : 'paper' },
    h('h1', null, doc.title || 'Shoot'),
    factsLine('sub', doc.type, dates),
    doc.client && note(`Client: ${doc.client}`, 'sub'),
    producerLine(doc),
    section('Call', callDetails(doc.call)),
    section('Location', locationDetails(doc.location)),
    section('Schedule', schedule(doc)),
    section('Crew', people(doc.crew, { withCall: true })),
    section('Client and on set', people(doc.contacts), doc.onSet && note(doc.onSet, 'text')),
    section('Scenes', scenes(doc)),
    section('Shot list', shots(doc.shots)),
    section('Equipment', equipment(doc.kit)),
    section('Deliverables', deliverables(doc.deliverables)),
    section('Instructions', doc.notes && note(doc.notes, 'text')),
    h(
      'div',
      { class: 'end' },
      note(`${sent}This is a copy from that moment: if plans change, the producer sends a new link.`),
      note(CHECK_NOTICE),
    ),
  );
}

/** The bar above the paper also names the producer, but isn't printed. */
function producerLine(doc: CrewDocument): Child {
  const producer = producerOf(doc);
  // Dropping the empty parts first lets the label go to whichever part leads: with a phone number
  // but no name, the line starts with "Producer:" and the phone link.
  const [first, ...others] = [fromLine(producer), phoneLink(producer.phone), mailLink(producer.email)].filter(
    Boolean,
  );
  // A link put into a template string would lose its element and become plain text, so label and
  // link travel together in an array as one part.
  return (
    first &&
    factsLine('sub', typeof first === 'string' ? `Producer: ${first}` : ['Producer: ', first], ...others)
  );
}

/** Returns the classes of a time tile. Times are free text, so one longer than "12:30 pm" gets a smaller font. */
const timeClass = (time: string): string => (time.length > 8 ? 'time phrase' : 'time');

/**
 * "12:30 pm" has 8 characters and keeps the class `time`; "after scene 4" has 13 and gets `time
 * phrase`. `details` drops the rows that are empty.
 */
const callDetails = (call: CrewDocument['call']): Child =>
  details(
    ['General call', call.general, `${timeClass(call.general)} general`],
    ['Lunch', call.lunch, timeClass(call.lunch)],
    ['Wrap', call.wrap, timeClass(call.wrap)],
    ['Breaks', call.breaks],
    ['Dress', call.dress],
    ['Weather', call.weather],
    ['Emergency contact', call.emergency],
  );

const locationDetails = ({ venue, address, ...place }: CrewDocument['location']): Child =>
  details(
    ['Venue', venue && h('b', null, venue)],
    ['Address', address && h('a', { href: mapsUrl(address), ...OUTSIDE_LINK }, address)],
    ...VENUE_DETAILS.map(({ key, label }): [string, string] => [label, place[key]]),
    ['Venue rules', place.rules],
  );

function schedule({ schedule: lines, date, endDate }: CrewDocument): Child {
  // Lines without a date of their own count as the shoot's start date, so they share a group with
  // lines that name that date.
  const days = [...groupBy(lines, line => line.date || date)].sort(by(([day]) => day));
  // Day headings are left out only if the shoot has no end date and every line falls on the start
  // date, which the top of the paper already shows. A single line on another day gives every group
  // a heading.
  const headed = endDate || days.some(([day]) => day !== date);
  return days.map(([day, dayLines]) => [
    headed && h('h3', null, fmtLong(day)),
    table(
      'schedule',
      dayLines.map(({ time, item }) =>
        h('tr', null, cell(time.length > 15 ? 'when phrase' : 'when', time), cell('free', item)),
      ),
    ),
  ]);
}

/**
 * The head and the rows both leave out the call column through `withCall`. They must keep the same
 * columns in the same order, or values would end up under the wrong heading.
 */
function people(list: SharedPerson[], { withCall = false } = {}): Child {
  const columns = ['Name', 'Role', withCall && 'Call', 'Contact'];
  const row = ({ name, role, call, phone, email, emailText }: SharedPerson): HTMLElement =>
    h(
      'tr',
      null,
      cell('name', name || '—'),
      cell('role', role),
      withCall && cell('when', call),
      cell('contact', [
        phoneLink(phone),
        phone && (email || emailText) && h('br'),
        mailLink(email),
        emailText,
      ]),
    );
  const head = h(
    'tr',
    null,
    columns.map(column => column && h('th', { scope: 'col' }, column)),
  );
  return table('people', list.map(row), h('thead', null, head));
}

/**
 * A day without strips still prints its heading, because only its table is dropped. The closing
 * note appears when `cut` is above zero, so that a shortened list isn't taken for the whole one.
 */
function scenes({ scenes: days, cut }: CrewDocument): Child {
  return [
    days.map(({ n, date, pages, items }) =>
      h(
        'div',
        { class: 'day' },
        h('h3', null, facts(`Day ${n}`, date && fmtLong(date), pages && `${pages} pages`)),
        table('strips', items.map(strip)),
      ),
    ),
    cut > 0 &&
      note(
        `This link holds more scenes than one shoot may bring: ${cut.toLocaleString()} more ${cut === 1 ? 'is' : 'are'} not shown.`,
        'note cut',
      ),
  ];
}

function strip(item: SharedStrip): HTMLElement {
  // A banner has none of the scene fields, so it must return before they are read. Its cell spans
  // 3 columns, the number of cells in a scene's row below; change both together.
  if ('banner' in item) return h('tr', { class: 'banner' }, h('td', { colSpan: 3 }, item.banner));
  const { scene, ie, set, tod, desc, cast, pages, kind } = item;
  // Trimming covers an empty `ie` or `set`, which would otherwise leave a stray space beside the
  // other.
  return h(
    'tr',
    { class: kind },
    cell('number', scene || '—'),
    cell('free', [
      h('b', null, `${ie} ${set}`.trim()),
      tod && ` — ${tod}`,
      desc && h('div', null, desc),
      cast.length > 0 && h('div', { class: 'cast' }, cast.join(', ')),
    ]),
    cell('pages', pages && `${pages} pg`),
  );
}

/**
 * The tick or circle is text, so whether a shot is done doesn't depend on the styling of the class
 * alone.
 */
const shots = (list: CrewDocument['shots']): Child =>
  list.length > 0 &&
  h(
    'ul',
    { class: 'shots' },
    list.map(({ text, done }) =>
      h('li', { class: done && 'done' }, h('span', null, done ? '✓ ' : '○ '), h('span', null, text)),
    ),
  );

function equipment(kit: CrewDocument['kit']): Child {
  // Items without a category are gathered under "Other", and a quantity shows only above 1.
  const groups = byCategory(kit, item => item.cat).map(([category, items]) =>
    h(
      'div',
      null,
      h('h3', null, category),
      h(
        'ul',
        null,
        items.map(({ name, qty }) => h('li', null, withQty(name, qty))),
      ),
    ),
  );
  return groups.length > 0 && h('div', { class: 'equipment' }, groups);
}

const deliverables = (list: CrewDocument['deliverables']): Child =>
  table(
    'deliverables',
    list.map(({ name, duration, due, status }) =>
      h(
        'tr',
        null,
        cell('free', name),
        cell('aside', duration),
        cell('aside', due && `due ${fmtShort(due)}`),
        cell('aside', status),
      ),
    ),
  );

/**
 * Returning false for no rows also drops the head, so column titles never stand alone above
 * nothing.
 */
const table = (className: string, rows: HTMLElement[], head?: HTMLElement): Child =>
  rows.length > 0 && h('table', { class: className }, head, h('tbody', null, rows));

/**
 * An empty value still produces a cell, which keeps the later cells of the row in their columns.
 */
const cell = (className: string, content: Child): HTMLElement =>
  h('td', { class: className }, content || null);
