/** The first thing that a person sees: the month, and what comes next. */
import { fmtLong, fmtMonth, todayISO } from '../core/base/dates';
import { h } from '../core/base/element';
import { count } from '../core/base/text';
import { db } from '../core/store/database';
import type { Booking } from '../core/store/model';
import { endOf } from '../core/store/queries';
import { empty } from '../core/ui/blocks';
import { onUse } from '../core/ui/load';
import { bookingCard } from './booking-card';
import { asEditDay, monthGrid, monthOf, nextUp, type CalendarDay } from './calendar';
import { calendarNav } from './calendar-nav';
import { newBooking } from './new-booking';
import { here, type Go } from './navigation';
import { slugStatus } from './workflow/stages';

/**
 * The pipeline's code is fetched on use. The `part?.` below covers a load that gave no module, in
 * which case the press opens nothing.
 */
const pipeline = onUse('the pipeline', () => import('./workflow/pipeline'));

const tile = (icon: string, label: string, onclick: () => void): HTMLElement =>
  h('button', { type: 'button', class: 'tile', onclick }, h('span', { 'aria-hidden': true }, icon), label);

const tiles = (go: Go): HTMLElement =>
  h(
    'div',
    { class: 'subactions tiles bk-tiles' },
    tile(
      '🗂',
      'Pipeline',
      () =>
        void pipeline().then(part =>
          part?.openPipeline(({ id, date }) => go({ view: 'booking', id, day: date })),
        ),
    ),
  );

/**
 * The week starts on Monday. The `blanks` that `monthGrid` returns must count from the same day,
 * or the dates end up under the wrong names.
 */
const WEEK = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'];

/**
 * An edit day takes precedence over the status, so one booking can be marked differently on
 * different days.
 */
const mark = (booking: Booking, day: string): string =>
  `st-${asEditDay(booking, day) ? 'edit' : slugStatus(booking.status)}`;

function dayCell({ day, bookings }: CalendarDay, today: string, go: Go): HTMLElement {
  // One edit is enough for the spoken label to say "edit day", but the `edit-day` class needs all
  // of the day's bookings to be edits. With one edit and one shoot, only the label mentions it.
  const edits = bookings.filter(booking => asEditDay(booking, day)).length;
  const marks = [
    'day',
    day === today && 'today',
    bookings.length && 'has',
    edits && edits === bookings.length && 'edit-day',
  ];
  // A cell has room for two titles and four dots. With five bookings it shows both, then "+3",
  // which counts from the titles and not from the dots. The day number goes through `Number` to
  // drop the zero: "2026-03-02" gives 2.
  return h(
    'button',
    {
      type: 'button',
      class: marks.filter(Boolean).join(' '),
      'aria-label': `${fmtLong(day)}, ${count(bookings.length, 'booking')}${edits ? ', edit day' : ''}`,
      'aria-current': day === today && 'date',
      'data-fk': `day:${day}`,
      onclick: () => go({ view: 'day', day }),
    },
    h('b', null, Number(day.slice(8))),
    bookings
      .slice(0, 2)
      .map(booking =>
        h(
          'em',
          { class: mark(booking, day) },
          `${asEditDay(booking, day) ? '✂ ' : ''}${booking.title ?? ''}`,
        ),
      ),
    bookings.length > 0 &&
      h(
        'span',
        { class: 'dots' },
        bookings.slice(0, 4).map(booking => h('i', { class: mark(booking, day) })),
      ),
    bookings.length > 2 && h('small', null, `+${bookings.length - 2}`),
  );
}

function calendar(today: string, go: Go): HTMLElement {
  const { blanks, days } = monthGrid(db.bookings, here.cursor);
  // Patches the cursor alone, so the view stays on the month and `go` doesn't scroll to the top.
  const turn = (by: number): void => go({ cursor: monthOf(here.cursor, by) });
  return h(
    'section',
    { class: 'cal-panel', 'aria-label': 'Calendar' },
    calendarNav(
      fmtMonth(here.cursor),
      'month',
      turn,
      h(
        'button',
        { type: 'button', class: 'btn ghost', onclick: () => go({ cursor: monthOf(today) }) },
        'Today',
      ),
    ),
    h(
      'div',
      { class: 'cal' },
      WEEK.map(name => h('span', null, name)),
      Array.from({ length: blanks }, () => h('i', { class: 'day blank' })),
      days.map(day => dayCell(day, today, go)),
    ),
  );
}

function upcoming(today: string, go: Go): HTMLElement {
  // Each entry pairs a booking with the day it is listed for. If the shoot ended before today, the
  // card is given that day. With today on 10 March, a shoot that ended on the 4th and is listed
  // for the 12th gets the 12th, while one that runs until the 11th gets `undefined`. Comparing as
  // text works because ISO dates sort by time.
  const next = nextUp(db.bookings, today);
  return h(
    'section',
    null,
    h('h2', null, 'Next up'),
    next.length
      ? h(
          'div',
          { class: 'list' },
          next.map(({ booking, day }) =>
            bookingCard(booking, () => go({ view: 'booking', id: booking.id, day }), {
              dates: true,
              day: endOf(booking) < today ? day : undefined,
            }),
          ),
        )
      : empty('Nothing upcoming. Tap a date or “+ New” to add a booking.'),
  );
}

/**
 * Reads the date once and hands it to every part, so a render around midnight can't mix two days.
 */
export function monthView(go: Go): HTMLElement {
  const today = todayISO();
  return h(
    'div',
    { class: 'view bk-month' },
    h('div', { class: 'page-head' }, h('h1', null, 'Bookings'), newBooking(today, go)),
    tiles(go),
    h('div', { class: 'two' }, calendar(today, go), upcoming(today, go)),
  );
}
