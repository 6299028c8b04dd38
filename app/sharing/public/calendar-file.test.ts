import ICAL from 'ical.js';
import { expect, test } from 'vitest';
import { cleanCrew } from '../documents/crew';
import { calendarFile, ics } from './calendar-file';

const PAGE = `https://a.example/crew.html#1.${'x'.repeat(300)}`;
const shoot = (fields: object) => cleanCrew({ date: '2031-03-29', ...fields });
const eventOf = (text: string) =>
  new ICAL.Event(new ICAL.Component(ICAL.parse(text) as []).getFirstSubcomponent('vevent')!);
const event = (fields: object) => eventOf(ics(shoot(fields), PAGE));

test.each([
  ['no times', { endDate: '2031-03-31' }, '03-29', '04-01'],
  ['a call that is no time', { call: { general: '25:00' }, end: '18:00' }, '03-29', '03-30'],
  ['the booking’s times', { start: '8:00', end: '18:00' }, '03-29T08:00:00', '03-29T18:00:00'],
  [
    'a night shoot',
    { start: '08:00', call: { general: '22:00', wrap: '02:30' } },
    '03-29T22:00:00',
    '03-30T02:30:00',
  ],
  [
    'call times in words',
    { start: '08:00', end: '18:00', call: { general: 'TBC', wrap: 'late' } },
    '03-29T08:00:00',
    '03-29T18:00:00',
  ],
  ['no wrap', { start: '23:30' }, '03-29T23:30:00', '03-30T00:30:00'],
  ['three days', { endDate: '2031-03-31', start: '09:00', end: '08:00' }, '03-29T09:00:00', '03-31T08:00:00'],
  [
    'three days without a wrap',
    { endDate: '2031-03-31', start: '09:00' },
    '03-29T09:00:00',
    '03-31T09:00:00',
  ],
])('the event of %s', (_, fields, start, end) => {
  const { startDate, endDate } = event(fields);
  expect([startDate.toString(), endDate.toString()]).toEqual([`2031-${start}`, `2031-${end}`]);
});

test('a newer link updates the same event', () => {
  const first = event({ ref: 'K3x9', title: 'A', made: 1e12 });
  const second = event({ ref: 'K3x9', title: 'B', date: '2031-04-01', made: 1e12 + 5000 });
  expect([first.uid, second.uid]).toEqual(['crew-k3x9@zarn', 'crew-k3x9@zarn']);
  expect(second.sequence - first.sequence).toBe(5);
});

test.each([
  ['Spring: day 1!', 'spring-day-1', 'spring-day-1'],
  ['春の撮影 2', '春の撮影-2', 'shoot'],
  ['', 'shoot', 'shoot'],
])('without a ref, %j gives the id and the file name', (title, id, name) => {
  expect(event({ title }).uid).toBe(`crew-${id}-2031-03-29@zarn`);
  expect(calendarFile(shoot({ title }), PAGE).name).toBe(`${name}.ics`);
});

test('texts survive folding and can’t add properties', () => {
  const [title, address] = ['🎬é;,\\'.repeat(20), '4 Mill Lane\nEND:VEVENT'];
  const text = ics(
    shoot({ title, producer: 'Mara', call: { general: '07:30' }, location: { address } }),
    PAGE,
  );
  const { summary, location, description } = eventOf(text);
  expect([summary, location]).toEqual([title, address]);
  expect(description).toBe(`Producer: Mara\nCall: 07:30\nShoot info: ${PAGE}`);
  expect(Math.max(...text.split('\r\n').map(line => Buffer.byteLength(line)))).toBe(74);
});
