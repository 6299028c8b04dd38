/*
 * Checks the rules behind a booking's lists by calling the functions directly on plain objects,
 * without drawing a block or storing a record. The small `booking` factory supplies the required
 * fields, and each case adds what its rule depends on. The clock is fixed partway down, while the
 * module loads, because the table of deliverables after it is built from today's date.
 */
import { expect, test, vi } from 'vitest';
import { addDays, fmtShort, todayISO } from '../../core/base/dates';
import type { Booking, Hire, Shot } from '../../core/store/model';
import { shootDaysOf } from '../../core/store/queries';
import { askByMail, askByText, crewStateOf } from './confirmation';
import { progressOf } from './deliverables';
import { hiredPeople, rentalsOf } from './lines';
import { groupShots } from './shot-groups';

const booking = (fields: Partial<Booking> = {}): Booking => ({ id: 'b', date: '2026-03-30', ...fields });

test('a legacy rental stored in hires is listed as a rental, not as a person', () => {
  // What marks this entry as a rental is its `item` and the lack of a name. The cast lets it into
  // `hires`, where older bookings kept such entries.
  const old = { id: 'crane', item: 'Crane', cost: '' } as Hire;
  const job = booking({ hires: [old, { id: 'ren', name: 'Ren' }], rentals: [{ id: 'lens' }] });
  expect(hiredPeople(job).map(({ id }) => id)).toEqual(['ren']);
  expect(rentalsOf(job).map(({ id }) => id)).toEqual(['lens', 'crane']);
});

// No end date, or one before the start, counts as a single day. From 30 March to 1 April is three
// days, across the end of the month.
test.each([
  [undefined, 1],
  ['2026-03-01', 1],
  ['2026-04-01', 3],
])('a shoot that ends on %s lasts %i days', (endDate, days) =>
  expect(shootDaysOf(booking({ endDate }))).toBe(days),
);

test('the availability message names the job, day, place and role where they are known', () => {
  // Decodes the link so that the expected message can be written as plain text.
  const asked = (job: Partial<Booking>, role?: string): string =>
    decodeURIComponent(askByText(booking(job), { id: 'c', name: 'Ana Maria Ruiz', phone: '020 79', role }));
  const day = fmtShort('2026-03-30');
  expect(asked({ title: 'Pier & sea', start: '08:00', address: 'Pier 4\nHarwich' }, 'Gaffer')).toBe(
    `sms:02079?&body=Hi Ana, are you free for "Pier & sea" on ${day} from 08:00 at Pier 4? Role: Gaffer. Let me know and I’ll send the call sheet.`,
  );
  // Unknown parts drop out along with their joining words: no "from" without a start time, no "at"
  // without an address. A missing role reads "crew".
  expect(asked({ title: 'Pier' })).toContain(`"Pier" on ${day}? Role: crew. `);
  expect(askByMail(booking({ title: 'Pier' }), { id: 'c', email: 'a@b.example?bcc=x@y.example' })).toContain(
    'mailto:a@b.example%3Fbcc%3Dx@y.example?subject=Availability%3A%20Pier%20',
  );
});

// Even `{}` inherits a `constructor` property, so a plain lookup by this id would find a function
// instead of nothing.
test('the id "constructor" is not read from the prototype', () => {
  expect(crewStateOf(booking({ crewStatus: {} }), 'constructor').words).toBe('Not asked');
});

vi.setSystemTime('2026-06-17T12:00');
const [yesterday, today] = [addDays(todayISO(), -1), todayISO()];
// Something due today isn't overdue yet, and neither is anything without a due date. Approved work
// that is late reads "Overdue" but keeps the `ok` tone, while delivered work is never overdue.
test.each([
  ['Planned', today, 'Planned', 'neutral'],
  ['In progress', '', 'In progress', 'pending'],
  ['In progress', yesterday, 'Overdue', 'danger'],
  ['Approved', yesterday, 'Overdue', 'ok'],
  ['Delivered', yesterday, 'Delivered', 'ok'],
])('a deliverable that is %j and due on %j reads %j, with the tone %s', (status, due, words, tone) =>
  expect(progressOf({ id: 'd', name: 'Film', status, due })).toEqual({ words, tone }),
);

test('shots are grouped by board scene, then by scenes that are not on the board', () => {
  const shot = (text: string, scene?: string): Shot => ({ id: text, text, scene });
  const shots = [
    shot('gulls'),
    shot('ropes', '3'),
    shot('extra', '7A'),
    shot('pier', '12'),
    shot('sea', '3'),
  ];
  // Scene 5 has no shots and so gets no group. Scene 3 has an empty set, so its heading has no "·"
  // part.
  const board = [
    { scene: '12', set: 'PIER' },
    { scene: '5', set: 'DECK' },
    { scene: '3', set: '' },
  ];
  const grouped = (its: Shot[]): unknown[] =>
    groupShots(its, board).map(group => [group.heading, ...group.shots.map(({ text }) => text)]);
  expect(grouped(shots)).toEqual([
    ['Scene 12 · PIER', 'pier'],
    ['Scene 3', 'ropes', 'sea'],
    ['Scene 7A', 'extra'],
    ['Unsorted', 'gulls'],
  ]);
  expect(grouped([shot('gulls')])).toEqual([[undefined, 'gulls']]);
  expect(grouped([])).toEqual([]);
});
