/** The card at the top of a booking's page: what, when, for whom and where. */
import { fmtLong } from '../../core/base/dates';
import { h } from '../../core/base/element';
import { mapsUrl, OUTSIDE_LINK } from '../../core/base/links';
import { typedLines } from '../../core/base/text';
import type { Booking } from '../../core/store/model';
import { editDaysOf } from '../../core/store/queries';
import { toolsRow } from '../../core/ui/control-rows';
import { commaList, facts } from '../../core/ui/facts';
import { iconLine } from '../../core/ui/icon-line';
import { holdToDelete } from '../delete-booking';
import { dateRange, editDayText, pill } from '../display';
import { summaryActions } from '../slots';
import { typeLabel } from '../workflow/job-types';

/**
 * Uses the date format and the time zone of the user's device.
 */
const dateOf = (when: number): string => new Date(when).toLocaleDateString();

/** Describes where a shared booking came from. Empty for the user's own bookings. */
function origin({ shared }: Booking): string {
  // The time decides whether a booking counts as shared: a name without a time gives no line.
  if (!shared?.at) return '';
  const from = shared.by ? `Shared by ${shared.by}` : 'Added from a shared link';
  // The date of the last update replaces the date of arrival. A booking from Mia without an update
  // reads “Shared by Mia · added” and the day it came.
  const when = shared.updated ? `updated ${dateOf(shared.updated)}` : `added ${dateOf(shared.at)}`;
  return `${from} · ${when}`;
}

export function summaryCard(booking: Booking): HTMLElement {
  const { title, status, start, end, type, client, stakeholders = [] } = booking;
  // An end without a start is not shown. A start alone gives “08:00”, both give “08:00 – 18:00”.
  const times = start && [start, end].filter(Boolean).join(' – ');
  const editDays = editDaysOf(booking).map(editDayText);
  // Stakeholders without an email address are left out, and if none has one the whole line goes.
  const mails = stakeholders.flatMap(({ email }) => email || []);
  // Joins the typed lines into one, so “Pier 4” above “Harwich” becomes “Pier 4, Harwich”. The
  // same text is the label of the link and the place to search for on the map.
  const address = typedLines(booking.address).join(', ');
  const from = origin(booking);
  // Each entry may return several actions or none. They are flattened first, so the row is drawn
  // only if there is at least one action in total. The slot must be loaded before the page is
  // drawn.
  const actions = summaryActions.entries().flatMap(render => render(booking));
  const card = h(
    'div',
    { class: 'card hero', title: 'Press and hold to delete this booking' },
    h('h1', null, title),
    pill(status),
    h('p', null, facts(dateRange(booking, fmtLong), times, typeLabel(type))),
    editDays.length > 0 && iconLine('st-edit', '✂', 'Edit days: ', commaList(editDays)),
    from && iconLine('muted', '🔗', facts(from)),
    mails.length > 0 && iconLine('muted', '✉', commaList(mails)),
    client && iconLine('muted', '🏢', client),
    address && iconLine('muted', '📍', h('a', { href: mapsUrl(address), ...OUTSIDE_LINK }, address)),
    actions.length > 0 && toolsRow('Calendar and email', actions),
  );
  // The finished card is wrapped last, since the long press has to work on the whole of it.
  return holdToDelete(card, booking);
}
