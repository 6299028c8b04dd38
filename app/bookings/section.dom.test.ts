/*
 * Tests the calendar, the day list and the moves between them and a booking's page in a real
 * browser, on a fixed date. Every test begins in the month view with a blank store and a
 * desktop-sized window. As in the booking page's tests, a store subscription redraws the card
 * after a change. View state, window size and clock are shared by all tests, which is why the
 * setup resets each of them.
 */
import { button, find, texts, topSheet } from '../../test/dom';
import { foldList } from '../core/ui/fold-list';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { addDays, fmtLong, fmtShort } from '../core/base/dates';
import { h } from '../core/base/element';
import { db, replace, subscribe, upsert } from '../core/store/database';
import { remove } from '../core/store/delete';
import { blank, type Booking } from '../core/store/model';
import { onNewDay } from '../core/ui/new-day';
import { redrawKeeping } from '../core/ui/redraw';
import '../styles.css';
import './fixtures/plugged';
import { go, openBooking, pageState, showMonth, viewState } from './navigation';
import { bookings } from './section';

const TODAY = '2026-06-17';

/** The card re-renders after every change, as it does in the shell. */
let card: HTMLElement;
let stop: () => void;
const render = (): void => void bookings.render(card);

beforeEach(async () => {
  // The text has no time zone, so this is noon on the device's own clock and the date is the same
  // wherever the test runs.
  vi.setSystemTime(`${TODAY}T12:00`);
  // One of the tests shrinks the window to the size of a phone, and the next must not inherit
  // that.
  await page.viewport(1280, 800);
  replace(blank());
  card = h('section', { class: 'page-card' });
  document.body.replaceChildren(card);
  // viewState belongs to a module and outlives a single test, so the fields left by the last one
  // are overwritten, including the open booking.
  Object.assign(viewState, { view: 'month', day: TODAY, cursor: undefined, id: undefined });
  render();
  stop = subscribe(() => redrawKeeping(card, render));
});
// The real clock returns first, because some tests leave a faked one behind.
afterEach(() => {
  vi.useRealTimers();
  stop();
  document.body.replaceChildren();
});

/**
 * The id serves as the title too. Calling it again with the same id saves the booking anew, which
 * several tests use just to cause a redraw.
 */
const book = (id: string, fields: Partial<Booking> = {}): void =>
  void upsert('bookings', { id, title: id, date: TODAY, status: 'Confirmed', ...fields });
const cell = (day: string): HTMLElement => find(`[data-fk="day:${day}"]`, card);
/**
 * An element hidden by the stylesheet has no boxes, so this tells which marks the current window
 * width really shows.
 */
const isVisible = (element: Element): boolean => element.getClientRects().length > 0;

test('a day shows two titles and how many more, and on a phone a dot for each', async () => {
  // Saved from the latest to the earliest, so the expected order can come only from sorting by
  // start time.
  for (const start of ['06:00', '05:00', '04:00', '03:00', '02:00']) book(start, { start });
  book('Off', { status: 'Cancelled', start: '01:00' });
  // Marks without text, such as the dots, are represented by their class.
  const today = (): string[] =>
    [...cell(TODAY).querySelectorAll('b, em, i, small')]
      .filter(isVisible)
      .map(mark => mark.textContent || mark.className);
  const date = String(Number(TODAY.slice(-2)));
  // Six bookings: the cancelled one at 01:00 and the one at 02:00 are named, and the other four
  // become “+4”.
  expect(today()).toEqual([date, 'Off', '02:00', '+4']);
  expect(cell(TODAY).ariaLabel).toBe(`${fmtLong(TODAY)}, 6 bookings`);
  expect(cell(TODAY).className).toBe('day today has');
  await page.viewport(390, 844);
  expect(today()).toEqual([date, 'st-cancelled', 'st-confirmed', 'st-confirmed', 'st-confirmed', '+4']);
});

test('a day of editing alone has the colour of edit days', () => {
  // Forty days earlier is 8 May, so only the edit day can put the film on today's cell.
  const shot = addDays(TODAY, -40);
  book('Film', { date: shot, editDays: [{ date: TODAY, start: '09:00', end: '17:00' }], client: 'Acme' });
  expect(cell(TODAY).className).toBe('day today has edit-day');
  expect(cell(TODAY).ariaLabel).toBe(`${fmtLong(TODAY)}, 1 booking, edit day`);
  expect(texts('em.st-edit')).toEqual(['✂ Film']);
  expect(texts('.list .muted')[0]).toBe(`${fmtShort(TODAY)} · ✂ Edit day · 09:00–17:00 · Acme`);
  expect(texts('.list .pill')).toEqual(['Edit day', 'Confirmed']);
  // Once something is shot on the same day, the cell loses the colour of edit days.
  book('Shoot');
  expect(cell(TODAY).className).toBe('day today has');
});

test('a booking card shows the dates, the place, and the equipment and crew counts', () => {
  const end = addDays(TODAY, 2);
  upsert('gear', { id: 'cam' });
  upsert('crew', { id: 'mia' });
  // The ids sold and gone have no records and are not counted. The two in the crew are Mia and
  // Tom, who is hired in. Of the address only the first line is expected.
  book('Harbour film', {
    endDate: end,
    start: '08:00',
    client: 'Acme',
    address: 'Pier 4\nHarwich',
    gear: ['cam', 'sold'],
    crew: ['mia', 'gone'],
    hires: [{ id: '1', name: 'Tom' }],
  });
  expect(texts('.list .card > *')).toEqual([
    'Harbour film',
    'Confirmed',
    `${fmtShort(TODAY)} → ${fmtShort(end)} · 08:00 · Acme`,
    '📍 Pier 4',
    '🎥 1 item · 👥 2 crew',
  ]);
});

test('navigating from month to day to booking and back restores the focus', async () => {
  book('Film');
  const focused = (): string | undefined => (document.activeElement as HTMLElement).dataset.fk;
  // The back button shines only right after a page has been opened.
  const shining = (): (string | null)[] => texts('.back-btn.shine');
  cell(TODAY).focus();
  await userEvent.keyboard('{Enter}');
  expect(texts('.cal-nav > :is(h1, h2)')).toEqual([fmtLong(TODAY)]);
  expect(shining()).toEqual(['‹ Calendar']);

  await page.getByRole('button', { name: 'Film' }).click();
  expect(texts('h1')).toEqual(['Film']);
  expect(shining()).toEqual([`‹ ${fmtShort(TODAY)}`]);
  // Saving redraws the page without any navigation, so the shine must not start again.
  book('Film', { notes: 'Changed' });
  expect(shining()).toEqual([]);

  // No element is focused by hand here: Enter goes back only because opening the page, and
  // redrawing it, left the focus on the back button.
  await userEvent.keyboard('{Enter}');
  expect(focused()).toBe('booking:Film');
  await page.getByRole('button', { name: 'Calendar' }).click();
  expect(focused()).toBe(`day:${TODAY}`);
});

test.each(['Hours & statistics', '📐 From template'])(
  'Escape leads back to “%s”, although something was saved meanwhile',
  async opener => {
    // The button has to hold the focus before the sheet opens, or there would be nothing to return
    // to.
    (button(opener).element() as HTMLElement).focus();
    await userEvent.keyboard('{Enter}');
    await expect.element(topSheet()).toBeVisible();
    // The save redraws the card under the open sheet and can replace the button. The last line
    // therefore looks the button up again instead of comparing with the old element.
    book('Film');
    await userEvent.keyboard('{Escape}');
    expect(document.activeElement).toBe(button(opener).element());
  },
);

test('the arrow keys go from day to day, and on into the next month', async () => {
  go({ cursor: '2026-03-01', day: '2026-03-24' });
  cell('2026-03-24').focus();
  // From 24 March the keys lead to the 31st, 1 April, 25 March, the 24th, the 31st and finally 7
  // April. The month is crossed forwards, backwards and forwards again.
  await userEvent.keyboard('{ArrowDown}{ArrowRight}{ArrowUp}{ArrowLeft}{ArrowDown}{ArrowDown}');
  expect(texts('.cal-nav > :is(h1, h2)')).toEqual(['April 2026']);
  expect(document.activeElement).toBe(cell('2026-04-07'));
  // One day alone can be reached with Tab; the arrow keys do the rest.
  expect(card.querySelectorAll('.day[tabindex="0"]')).toHaveLength(1);
});

test('opening a page scrolls to the top, but changing the day keeps the scroll position', () => {
  book('Film');
  // Makes the document taller than the window, since otherwise there would be nothing to scroll.
  document.body.append(h('div', { style: 'height: 3000px' }));
  expect(openBooking('Film')).toBe(true);
  window.scrollTo(0, 400);
  // A navigation without changes counts as a redraw and must leave the scroll position alone.
  go({});
  expect(window.scrollY).toBe(400);
  // Opening the page explicitly goes to the top, even though it is the same booking.
  openBooking('Film');
  expect(window.scrollY).toBe(0);

  go({ view: 'day' });
  window.scrollTo(0, 40);
  go({ day: addDays(TODAY, 1) });
  expect(window.scrollY).toBe(40);
});

test('the calendar moves on at midnight, and when the device wakes in the morning', () => {
  // Only the date and the intervals are faked. Months count from 0, so this is 31 March, 23:50:30.
  vi.useFakeTimers({
    toFake: ['Date', 'setInterval', 'clearInterval'],
    now: new Date(2026, 2, 31, 23, 50, 30),
  });
  // onNewDay returns the function that ends it, which runs when the test is over.
  onTestFinished(onNewDay(render));
  go({ cursor: '2026-03-01' });
  // Remembers the page while it is still March, to be reopened further down.
  const left = pageState();
  // Nine and a half minutes lead exactly to midnight.
  vi.advanceTimersByTime(9.5 * 60_000);
  expect(card.querySelector('.today')).toBe(cell('2026-04-01'));

  // Sets the clock without running the intervals, as when a device sleeps. Only the event on the
  // next line can bring the calendar up to date.
  vi.setSystemTime(new Date(2026, 3, 2, 6));
  document.dispatchEvent(new Event('visibilitychange'));
  expect(card.querySelector('.today')).toBe(cell('2026-04-02'));
  // As Back does.
  left.open();
  // Returning to a page remembered in March must not bring back the old idea of today.
  expect(card.querySelector('.today')).toBe(cell('2026-04-02'));

  // The user has moved to January by choice, so a new day must not pull the calendar away from
  // there.
  go({ cursor: '2026-01-01' });
  vi.setSystemTime(new Date(2026, 4, 2));
  window.dispatchEvent(new Event('focus'));
  expect(viewState.cursor).toBe('2026-01-01');
});

test('deleting the open booking shows its day', () => {
  const day = addDays(TODAY, 1);
  book('Film', { date: day });
  expect(openBooking('Film')).toBe(true);
  expect(texts('h1')).toEqual(['Film']);
  // The page on screen loses its booking, and the redraw falls back to the day view on that
  // booking's date.
  remove('bookings', 'Film');
  expect(texts('.cal-nav > :is(h1, h2)')).toEqual([fmtLong(day)]);
  expect(texts('.empty p')).toEqual(['No bookings on this day.']);
  expect(openBooking('Film')).toBe(false);
  showMonth();
  expect(card.querySelector('.bk-month')).not.toBeNull();

  book('Film');
  // With the card out of the document there is nowhere to show the booking, so openBooking refuses
  // and leaves the view unchanged.
  card.remove();
  expect(openBooking('Film')).toBe(false);
  expect(viewState.view).toBe('month');
});

test('a three-second press offers to delete and does not open the booking', async () => {
  book('Film', { client: 'Acme' });
  const film = card.querySelector<HTMLElement>('.card');
  const pointer = (type: string): unknown => film?.dispatchEvent(new PointerEvent(type, { bubbles: true }));
  vi.useFakeTimers();
  pointer('pointerdown');
  // Just short of the three seconds. The further second after the release proves that letting go
  // has stopped the countdown.
  vi.advanceTimersByTime(2900);
  pointer('pointerup');
  vi.advanceTimersByTime(1000);
  expect(document.querySelector('.sheet')).toBeNull();

  pointer('pointerdown');
  vi.advanceTimersByTime(3000);
  pointer('pointerup');
  // A browser sends a click after the release. It must not open the booking that has just been
  // pressed for deletion.
  film?.click();
  // The assertions that follow wait for the dialog and need real time to pass.
  vi.useRealTimers();
  expect(viewState.view).toBe('month');
  await expect.element(page.getByRole('dialog')).toHaveTextContent(`Film${fmtShort(TODAY)} · Acme`);
  await page.getByRole('button', { name: '🗑 Delete booking' }).click();
  expect(db.bookings).toEqual([]);
  expect(texts('.empty p')).toEqual(['Nothing upcoming. Tap a date or “+ New” to add a booking.']);
});

test('an expanded list stays expanded after a re-render', () => {
  const seven = [1, 2, 3, 4, 5, 6, 7];
  // Passes itself as the redraw function, so pressing the button in the list draws everything
  // again from scratch.
  const list = (): void =>
    card.replaceChildren(
      h(
        'div',
        null,
        foldList('film:crew', seven, shown => shown.join(' '), list),
      ),
    );
  list();
  expect(texts('div')).toEqual(['1 2 3 4 5Show all (7)']);
  card.querySelector('button')?.click();
  // The new list knows of the expansion only through the key film:crew, as the old elements are
  // gone. Seven entries show five at first.
  list();
  expect(texts('div')).toEqual(['1 2 3 4 5 6 7Show fewer']);
  card.querySelector('button')?.click();
  expect(texts('button')).toEqual(['Show all (7)']);
});

test('the second half of a double tap presses nothing on the page that the first half opened', () => {
  book('Gala');
  cell(TODAY).click();
  // The event's detail holds the number of the click in a quick series, so 2 stands for the second
  // half of a double tap.
  const tap = (detail: number): unknown =>
    find('[data-fk="booking:Gala"]', card).dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
  // Ignored, since the finger was still aiming at the cell that the first tap opened. A fresh tap
  // with 1 goes through.
  tap(2);
  expect(viewState.view).toBe('day');
  tap(1);
  expect(viewState.view).toBe('booking');
});
