/*
 * Checks how an edit in the calendar becomes a booking patch. Each row's booking is turned into
 * its event, rewritten as the calendar would list it, and overlaid with the row's edits. The patch
 * must hold just the fields that differ from the booking, with an empty string for a cleared
 * field, or be null if nothing changed.
 */
import { expect, test, vi } from 'vitest';
import type { Booking } from '../../core/store/model';
import { eventOf } from '../events';
import { booking } from '../fixtures/bookings';
import { localDateTime } from '../moments';
import type { ListedEvent } from '../services/service';
import { patchFromEvent, type BookingPatch } from './pull-rules';

// Times without an offset are read in the process's zone, so the rows depend on this one. In
// London, 01:30 occurs twice on 25 October 2026 and not at all on 29 March, and 04:00-05:00 on 3
// March is 09:00.
vi.stubEnv('TZ', 'Europe/London');

/** Times are given from the month on, as "03-04" or "03-04T10:00". */
const at = (start: string, end: string): Partial<ListedEvent> => ({
  allDay: !start.includes('T'),
  start: `2026-${start}`,
  end: `2026-${end}`,
});

/**
 * The event then gets a made-up end at 10:00. Moving it to 10:00–11:00 keeps that hour, so no
 * finish is stored, but stretching it to 12:00 stores one.
 */
const OPEN_END = { start: '09:00' };
const WORKDAY = { start: '09:00', end: '17:00' };
/**
 * The last day is included here, but an all-day event ends on the day after: 03-06 in the calendar
 * gives 03-05.
 */
const THREE_DAYS = { endDate: '2026-03-05' };

// prettier-ignore
test.each<[string, Partial<Booking>, Partial<ListedEvent>, BookingPatch | null]>([
  ['untouched, no finish', OPEN_END, {}, null],
  ['untouched, overnight', { start: '22:00', end: '02:00' }, {}, null],
  ['untouched, in the hour that repeats', { date: '2026-10-25', start: '01:30' }, {}, null],
  ['untouched, in the hour that is skipped', { date: '2026-03-29', start: '01:30', end: '05:00' }, {}, null],
  ['listed with an offset', WORKDAY, at('03-03T04:00:00-05:00', '03-03T12:00:00-05:00'), null],
  ['moved, no finish', OPEN_END, at('03-04T10:00', '03-04T11:00'), { date: '2026-03-04', start: '10:00' }],
  ['stretched, no finish', OPEN_END, at('03-03T09:00', '03-03T12:00'), { end: '12:00' }],
  ['started earlier, no finish', OPEN_END, at('03-03T07:00', '03-03T10:00'), { start: '07:00' }],
  ['several days moved, no finish', { ...OPEN_END, ...THREE_DAYS }, at('03-10T09:00', '03-12T09:00'), { date: '2026-03-10', endDate: '2026-03-12' }],
  ['several days started earlier, no finish', { ...OPEN_END, ...THREE_DAYS }, at('03-02T09:00', '03-05T09:00'), { date: '2026-03-02' }],
  ['stretched past midnight', WORKDAY, at('03-03T09:00', '03-04T02:00'), { end: '02:00' }],
  ['stretched into a second day', WORKDAY, at('03-03T09:00', '03-04T12:00'), { end: '12:00', endDate: '2026-03-04' }],
  ['several days cut to two', { ...WORKDAY, ...THREE_DAYS }, at('03-03T09:00', '03-04T08:00'), { end: '08:00', endDate: '2026-03-04' }],
  ['shrunk to nothing', WORKDAY, at('03-03T09:00', '03-03T09:00'), { end: '' }],
  ['turned all-day', WORKDAY, at('03-03', '03-06'), { endDate: '2026-03-05', start: '', end: '' }],
  ['all-day cut to one day', THREE_DAYS, at('03-03', '03-04'), { endDate: '' }],
  ['all-day given times', {}, at('03-03T09:00', '03-03T10:00'), { start: '09:00', end: '10:00' }],
  ['title re-spaced', { title: ' Brand  film ' }, { title: 'Brand film' }, null],
  ['title edited, client kept', { client: 'Harbour  Co' }, { title: 'Launch — Harbour Co' }, { title: 'Launch' }],
  ['client taken off the title', { client: 'Harbour' }, { title: 'Brand film' }, null],
  ['title emptied', {}, { title: ' ' }, null],
  ['address on one line', { address: '1 Quay St\nBristol' }, { location: '1 Quay St,  Bristol' }, null],
  ['place edited', { address: 'Pier 4' }, { location: 'Pier 5' }, { address: 'Pier 5' }],
  ['place cleared', { address: 'Pier 4' }, { location: '' }, { address: '' }],
])('%s', (_, fields, edits, patch) => {
  const job = booking(fields);
  const { title, allDay, start, end, location } = eventOf(job);
  // Timed events hold timestamps, which become local times without an offset. That makes the
  // repeated hour ambiguous, as in a real listing.
  const text = (when: string | number): string => (typeof when === 'string' ? when : localDateTime(when));
  // The id and modification time only complete the type, as the patch doesn't depend on them.
  const listed = { id: 'e', title, allDay, start: text(start), end: text(end), location, updated: 1 };
  expect(patchFromEvent(job, { ...listed, ...edits })).toEqual(patch);
});
