/*
 * Checks the calendar events and the iCalendar text by writing them out and reading them back with
 * `readIcs`. A table of bookings covers the start and end times in several time zones. The other
 * tests mostly share one stored diary, which mixes ordinary records with cancelled, practice,
 * damaged and dangling ones, and compare what reaches the feed, the linked calendar and a single
 * booking's file. The last test sends the feed through a real server where one is installed.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { hasRadicale, startRadicale } from '../../test/radicale';
import type { Booking } from '../core/store/model';
import { editEvents } from './events';
import { booking, useDatabase } from './fixtures/bookings';
import { readIcs } from './fixtures/read-ics';
import { feedIcs, icsFor } from './ics';
import { wantedEvents } from './sync/push';

const LONDON = 'Europe/London';

// prettier-ignore
test.each<[string, string, Partial<Booking>, string, string]>([
  ['all day', LONDON, { endDate: '2026-03-05' }, '2026-03-03', '2026-03-06'],
  ['all day, when the day has 25 hours', LONDON, { date: '2026-10-25' }, '2026-10-25', '2026-10-26'],
  ['all day, when midnight is skipped', 'America/Santiago', { date: '2026-09-05' }, '2026-09-05', '2026-09-06'],
  ['no finish', LONDON, { start: '09:00' }, '2026-03-03T09:00:00Z', '2026-03-03T10:00:00Z'],
  ['several days without a finish', LONDON, { start: '09:00', endDate: '2026-03-05' }, '2026-03-03T09:00:00Z', '2026-03-05T09:00:00Z'],
  ['overnight, clocks forward', LONDON, { date: '2026-03-28', start: '22:00', end: '02:00' }, '2026-03-28T22:00:00Z', '2026-03-29T01:00:00Z'],
  ['overnight, clocks back', LONDON, { date: '2026-10-24', start: '22:00', end: '02:00' }, '2026-10-24T21:00:00Z', '2026-10-25T02:00:00Z'],
  ['a half-hour clock change', 'Australia/Lord_Howe', { date: '2026-10-03', start: '22:00', end: '06:00' }, '2026-10-03T11:30:00Z', '2026-10-03T19:00:00Z'],
  ['a damaged time and last day', LONDON, { start: 'soon', endDate: 'later' }, '2026-03-03', '2026-03-04'],
])('the times of a booking: %s', (_, zone, fields, start, end) => {
  // The zone has to be set before `icsFor` turns local times into moments. In the clocks-forward
  // row, 02:00 is not after 22:00, so the finish moves to 29 March. London is then an hour ahead
  // of UTC, which gives 01:00Z.
  vi.stubEnv('TZ', zone);
  // All-day ends are exclusive, so a last day of 5 March reads back as 6 March. The damaged row
  // falls back to one whole day.
  expect(readIcs(icsFor([booking(fields)]))).toMatchObject([{ start, end }]);
});

/**
 * Semicolons, commas and backslashes need escaping in iCalendar text. The repeated part adds 312
 * bytes of mixed-width characters, so the line must be folded several times without splitting a
 * character.
 */
const NOTES = `Bring; tape, \\ gels\r\n${'Søren’s 🎬 日本語 '.repeat(12)}end`;

/**
 * Fills the database for the tests below and returns the cancelled booking, which the feed leaves
 * out.
 */
function useBusyDiary(): Booking {
  vi.stubEnv('TZ', LONDON);
  // Each booking gets the same mix, of which three entries qualify: the two edit days with real
  // dates and the open deliverable. "tbc", the delivered item and the undated one must drop out.
  // The id prefix keeps deliverables of different bookings apart.
  const work = (id: string): Partial<Booking> => ({
    editDays: [{ date: '2026-03-10' }, { date: '2026-03-28', start: '20:00', end: '03:00' }, { date: 'tbc' }],
    deliverables: [
      { id: `${id}-open`, name: 'Teaser', duration: '30 s', due: '2026-03-31', status: 'Planned' },
      { id: `${id}-done`, name: 'Stills', due: '2026-03-12', status: 'Delivered' },
      { id: `${id}-undated`, name: 'Long cut' },
    ],
  });
  const cancelled = booking({ id: 'off', status: 'Cancelled', ...work('off') });
  // The "gone" ids point to no record. The description must skip them, so the crew lists two
  // people and the equipment counts one item.
  useDatabase({
    venues: [{ id: 'v', name: 'The Maltings', address: '1 Quay St\nBristol\nBS1' }],
    crew: [
      { id: 'ana', name: 'Ana', role: 'Gaffer' },
      { id: 'bo', name: 'Bo' },
    ],
    gear: [{ id: 'cam', name: 'Camera' }],
    bookings: [
      booking({
        title: 'Cut; print, \\ wrap',
        client: 'Harbour',
        status: 'Enquiry',
        venueId: 'v',
        crew: ['ana', 'gone', 'bo'],
        gear: ['cam', 'gone'],
        stakeholders: [{ name: 'Cy', role: 'Producer', phone: '0123' }, { name: 'Di' }],
        notes: NOTES,
        ...work('b1'),
      }),
      cancelled,
      booking({ id: 'practice-booking', practice: true, ...work('practice') }),
      booking({ id: 'damaged', date: '2026-02-30' }),
    ],
  });
  return cancelled;
}

test('the feed holds active bookings, open deliverables and edit days, with their text intact', () => {
  useBusyDiary();
  const title = 'Cut; print, \\ wrap';
  const feed = feedIcs();
  // `toMatchObject` also checks an array's length, so an extra event from the cancelled, practice
  // or damaged booking would fail here. The order is bookings, deliverables, then edit days. The
  // last one ends at 03:00 summer time, which is 02:00Z.
  expect(readIcs(feed)).toMatchObject([
    {
      uid: 'zarn-b1@zarn.example',
      summary: `${title} — Harbour`,
      location: '1 Quay St, Bristol, BS1',
      status: 'TENTATIVE',
      description:
        'Client: Harbour\nStatus: Enquiry\nVenue: The Maltings\nCrew: Ana (Gaffer), Bo\nContacts: Cy Producer 0123; Di\n' +
        `Equipment: 1 item\n\n${NOTES.replace('\r', '')}\n\nZarn booking b1`,
    },
    {
      uid: 'zarn-del-b1-open@zarn.example',
      summary: `Deliver: Teaser — ${title}`,
      location: null,
      description: `${title} for Harbour\nDeliverable: Teaser (30 s)\nStatus: Planned\n\nZarn booking b1`,
      start: '2026-03-31',
      end: '2026-04-01',
    },
    {
      uid: 'zarn-edit-b1-2026-03-10@zarn.example',
      summary: `Edit: ${title} — Harbour`,
      description: `Edit day for ${title} (Harbour)\n\nZarn booking b1`,
      status: 'CONFIRMED',
      end: '2026-03-11',
    },
    { start: '2026-03-28T20:00:00Z', end: '2026-03-29T02:00:00Z' },
  ]);
  // This fixed stamp must come from the booking's `updatedAt`, since `eventLines` otherwise writes
  // the current time.
  expect(feed).toContain('\r\nLAST-MODIFIED:20260102T030405Z\r\n');
  // The limit on a line counts UTF-8 bytes, not characters. Comparing with an empty list makes a
  // failure print the lines that are too long.
  expect(feed.split('\r\n').filter(line => Buffer.byteLength(line) > 74)).toEqual([]);
});

test('a linked calendar gets no practice job either', () => {
  useBusyDiary();
  // These are event keys, not the UIDs of the feed. The date in the key tells two edit days of one
  // booking apart.
  expect(wantedEvents().map(({ id }) => id)).toEqual([
    'b1',
    'del:b1-open',
    'edit:b1:2026-03-10',
    'edit:b1:2026-03-28',
  ]);
});

test('the file of a cancelled booking cancels its edit days too', () => {
  const cancelled = useBusyDiary();
  // Passing the booking to `editEvents` bypasses its default list, which holds only active
  // bookings. One booking and two dated edit days make three events.
  const statuses = readIcs(icsFor([cancelled], editEvents([cancelled]))).map(({ status }) => status);
  expect(statuses).toEqual(['CANCELLED', 'CANCELLED', 'CANCELLED']);
});

test('an imported id or title cannot add lines to the file', () => {
  // The id goes into the UID without `icsText`, so replacing control characters in `icsFor` is
  // what keeps it on one line. The timestamp is beyond the range of `Date`, and must fall back to
  // the current time instead of throwing.
  const text = icsFor([booking({ id: 'x\r\nATTENDEE:a', title: 'y\rATTENDEE:b', updatedAt: 1e20 })]);
  expect(text).not.toMatch(/[\r\n]ATTENDEE/);
});

test.runIf(hasRadicale())('a real calendar server accepts the feed and serves the same events', async () => {
  useBusyDiary();
  const server = await startRadicale();
  // Registered before any assertion, so the server also stops when the test fails.
  onTestFinished(server.stop);
  const address = `${server.origin}/dana/bookings/`;
  const headers = { Authorization: `Basic ${btoa('dana:any')}`, 'Content-Type': 'text/calendar' };
  expect((await fetch(address, { method: 'PUT', headers, body: feedIcs() })).status).toBe(201);
  const served = await (await fetch(address, { headers })).text();
  // Sets compare without regard to order, as the server may return the events in a different one.
  expect(new Set(readIcs(served))).toEqual(new Set(readIcs(feedIcs())));
});
