/** The calendar of one month, with the bookings on their days. */
import { addDays, fmtLong, fmtMonth } from '../../core/base/dates';
import { h } from '../../core/base/element';
import { count } from '../../core/base/text';
import { db } from '../../core/store/database';
import type { Booking } from '../../core/store/model';
import { button } from '../../core/ui/components';
import { announce } from '../../core/ui/messages';
import { isOnlyEditDay, monthGrid, monthOf, type CalendarDay } from './calendar';
import { calendarNav } from './calendar-nav';
import { viewState, type Navigate } from '../navigation';
import { slugStatus } from '../workflow/stages';

/**
 * The order matters: `monthGrid` counts its blank cells from Monday, so the names must start there
 * too.
 */
const WEEK = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'];

export function calendarPanel(today: string, go: Navigate): HTMLElement {
  // Until a month has been chosen there is no cursor, and the month of `today` is shown.
  const month = viewState.cursor ?? monthOf(today);
  const { blanks, days } = monthGrid(db.bookings, month);
  // Changes the month and speaks its name, since the new heading alone isn't announced to someone
  // whose focus is on a button.
  const show = (cursor: string): void => {
    go({ cursor });
    announce(fmtMonth(cursor));
  };
  const toToday = button('Today', () => show(monthOf(today)), 'ghost');
  const cells = days.map(day => dayCell(day, today, go));
  // `dayCell` gives each cell a tabindex of -1, and this opens one of them to the Tab key. If the
  // chosen day is in another month, `findIndex` returns -1, `cells[-1]` is undefined and the 1st
  // takes its place.
  (cells[days.findIndex(({ day }) => day === viewState.day)] ?? cells[0])?.setAttribute('tabindex', '0');
  return h(
    'section',
    { class: 'cal-panel', 'aria-label': 'Calendar' },
    calendarNav(fmtMonth(month), 'month', by => show(monthOf(month, by)), toToday),
    h(
      'div',
      { class: 'cal', onkeydown: event => moveByKey(event, go) },
      WEEK.map(name => h('span', null, name)),
      Array.from({ length: blanks }, () => h('i', { class: 'day blank' })),
      cells,
    ),
  );
}

/** Returns the CSS class that colours a booking on the given day. */
const colour = (booking: Booking, day: string): string =>
  `st-${isOnlyEditDay(booking, day) ? 'edit' : slugStatus(booking.status)}`;

/**
 * The `data-fk` key carries the date: `moveByKey` reads it from the focused cell and finds the
 * next cell by it. Space is limited, so five bookings show as two titles, four dots and "+3",
 * while the description still lists the titles of all five.
 */
function dayCell({ day, bookings }: CalendarDay, today: string, go: Navigate): HTMLElement {
  // The `edit-day` class needs every booking of the day to be edit-only. With one edit and one
  // shoot, `edits` is 1 of 2, so the class is left off, but the label still says "edit day".
  const edits = bookings.filter(booking => isOnlyEditDay(booking, day)).length;
  const marks = [
    'day',
    day === today && 'today',
    bookings.length > 0 && 'has',
    edits > 0 && edits === bookings.length && 'edit-day',
  ];
  return h(
    'button',
    {
      type: 'button',
      class: marks.filter(Boolean).join(' '),
      tabIndex: -1,
      'aria-label': `${fmtLong(day)}, ${count(bookings.length, 'booking')}${edits ? ', edit day' : ''}`,
      'aria-description': bookings.map(({ title }) => title).join(', ') || null,
      'aria-current': day === today && 'date',
      'data-fk': `day:${day}`,
      onclick: () => go({ view: 'day', day }),
    },
    h('b', null, Number(day.slice(-2))),
    bookings
      .slice(0, 2)
      .map(booking =>
        h(
          'em',
          { class: colour(booking, day) },
          isOnlyEditDay(booking, day) ? `✂ ${booking.title ?? ''}` : booking.title,
        ),
      ),
    bookings.length > 0 &&
      h(
        'span',
        { class: 'dots' },
        bookings.slice(0, 4).map(booking => h('i', { class: colour(booking, day) })),
      ),
    bookings.length > 2 && h('small', null, `+${bookings.length - 2}`),
  );
}

/**
 * Steps in days. A row of the grid is a week, so up and down move by seven.
 */
const STEPS = new Map([
  ['ArrowLeft', -1],
  ['ArrowRight', 1],
  ['ArrowUp', -7],
  ['ArrowDown', 7],
]);

/** Only one day is a tab stop. The arrow keys move between days and continue into the adjacent months. */
function moveByKey(event: KeyboardEvent, go: Navigate): void {
  const by = STEPS.get(event.key);
  const from = (event.target as HTMLElement).dataset.fk?.replace('day:', '');
  // Combinations with a modifier are left to the browser, such as Alt+Left for going back.
  if (!by || !from || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
  // Arrow keys would otherwise scroll the page as well.
  event.preventDefault();
  const day = addDays(from, by);
  // The cursor follows the day: Right on 2026-03-31 gives 2026-04-01, and the calendar turns to
  // April.
  go({ day, cursor: monthOf(day) });
  // Looked up after `go`, because a day of another month has no cell in the grid that was showing
  // before.
  document.querySelector<HTMLElement>(`[data-fk="day:${day}"]`)?.focus();
}
