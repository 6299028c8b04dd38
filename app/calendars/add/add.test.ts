/*
 * These tests compare the calendar links and the email text with complete expected values, so a
 * changed parameter, order or encoding shows up. The fixture's booking is on 2026-03-03, and each
 * test overrides only the fields that matter to it.
 */
import { expect, test, vi } from 'vitest';
import { fmtLong, fmtShort } from '../../core/base/dates';
import { eventOf } from '../events';
import { booking } from '../fixtures/bookings';
import { googleLink, outlookLink, yahooLink } from './quick-add';
import { mailtoLink, summaryText } from './summary';

// Timed links depend on the local time zone, so it is fixed here. New York is five hours behind
// UTC on these dates.
vi.stubEnv('TZ', 'America/New_York');

/**
 * The form encoding of `URLSearchParams`, with "+" for a space and "%0A" for a line break.
 */
const DETAILS = 'Status%3A+Confirmed%0A%0AZarn+booking+b1';
const OUTLOOK = '/calendar/0/deeplink/compose?path=%2Fcalendar%2Faction%2Fcompose&rru=addevent';

test('the links for an all-day booking end on the day after, and leave out an empty place', () => {
  // The last day is 5 March, but calendars take the end of an all-day event as exclusive, so the
  // links say 6 March.
  const event = eventOf(booking({ endDate: '2026-03-05' }));
  expect([googleLink(event), outlookLink(event, 'personal'), yahooLink(event)]).toEqual([
    `https://calendar.google.com/calendar/render?action=TEMPLATE&text=Brand+film&dates=20260303%2F20260306&details=${DETAILS}`,
    `https://outlook.live.com${OUTLOOK}&subject=Brand+film&startdt=2026-03-03&enddt=2026-03-06&body=${DETAILS}&allday=true`,
    `https://calendar.yahoo.com/?v=60&title=Brand+film&st=20260303&et=20260306&desc=${DETAILS}&dur=allday`,
  ]);
});

test('the links for a timed booking are in UTC', () => {
  // 09:00 becomes 14:00 UTC, and 20:30 becomes 01:30 UTC on the following day, so the end date
  // changes too.
  const event = eventOf(booking({ title: 'A&B', start: '09:00', end: '20:30', address: 'Pier 4' }));
  expect([googleLink(event), outlookLink(event, 'work'), yahooLink(event)]).toEqual([
    `https://calendar.google.com/calendar/render?action=TEMPLATE&text=A%26B&dates=20260303T140000Z%2F20260304T013000Z&details=${DETAILS}&location=Pier+4`,
    `https://outlook.office.com${OUTLOOK}&subject=A%26B&startdt=2026-03-03T14%3A00%3A00.000Z&enddt=2026-03-04T01%3A30%3A00.000Z&body=${DETAILS}&location=Pier+4&allday=false`,
    `https://calendar.yahoo.com/?v=60&title=A%26B&st=20260303T140000Z&et=20260304T013000Z&desc=${DETAILS}&in_loc=Pier+4`,
  ]);
});

test('the email carries the summary, whatever characters the title has', () => {
  const job = booking({
    title: 'R&D + more',
    endDate: '2026-03-05',
    start: '09:00',
    end: '17:00',
    address: 'Pier 4',
    editDays: [{ date: '2026-03-09' }, { date: '2026-03-10', start: '10:00', end: '12:00' }],
  });
  // Six lines cover the variable part: a range of days with times, edit days with and without
  // times, and the place.
  expect(summaryText(job).split('\n').slice(0, 6)).toEqual([
    'R&D + more',
    `${fmtLong('2026-03-03')} → ${fmtLong('2026-03-05')} · 09:00–17:00`,
    `Edit days: ${fmtShort('2026-03-09')}, ${fmtShort('2026-03-10')} 10:00–12:00`,
    'Where: Pier 4',
    '',
    'Status: Confirmed',
  ]);
  // Mail programs may show a "+" literally, so spaces have to be "%20". The next check can't
  // detect this, since `searchParams` reads both as a space.
  expect(mailtoLink(job)).toMatch(/^mailto:\?subject=Booking%3A%20R%26D%20%2B%20more%20/);
  expect(new URL(mailtoLink(job)).searchParams.get('body')).toBe(summaryText(job));
  // Without times, edit days or a place, their lines are left out instead of staying empty.
  expect(summaryText(booking())).toBe(
    `Brand film\n${fmtLong('2026-03-03')}\n\nStatus: Confirmed\n\nZarn booking b1`,
  );
});
