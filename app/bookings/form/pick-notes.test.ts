import { expect, test } from 'vitest';
import { replace } from '../../core/store/database';
import { blank, type Booking } from '../../core/store/model';
import { pickNotes } from './pick-notes';

const on = (title: string, date: string, fields: Partial<Booking> = {}): Booking => ({
  id: title,
  title,
  date,
  crew: ['ana'],
  gear: ['cam', 'light'],
  gearQty: { light: 2 },
  ...fields,
});

test.each<[string, Partial<Booking>, Record<string, string>]>([
  [
    'who and what is on another job that day',
    { gear: ['cam'] },
    {
      'crew:ana': '⚠ also on: Harbour film',
      'kits:set': '⚠ booked elsewhere: FX6, Light',
      'gear:cam': '⚠ also on: Harbour film',
    },
  ],
  [
    'more units than are left',
    { gearQty: { light: 2 } },
    {
      'crew:ana': '⚠ also on: Harbour film',
      'kits:set': '⚠ booked elsewhere: FX6, Light',
      'gear:cam': '⚠ also on: Harbour film',
      'gear:light': '⚠ also on: Harbour film',
    },
  ],
  [
    'what the venue restricts',
    { date: '2026-04-01', venueId: 'mill', gear: ['drone', 'light'] },
    {
      'gear:drone': '⚠ not allowed at Old mill',
      'gear:light': '⚠ needs approval at Old mill',
      venueId:
        '⚠ Film lighting: needs approval at Old mill (your booking includes lighting gear)\n⚠ Drones: not allowed at Old mill (your booking includes drone gear)',
    },
  ],
  ['nothing, on a free day', { date: '2026-04-01' }, {}],
  ['nothing, before there is a day', { date: '' }, {}],
])('the picker notes show %s', (_, fields, notes) => {
  replace({
    ...blank(),
    crew: [
      { id: 'ana', name: 'Ana' },
      { id: 'ben', name: 'Ben' },
    ],
    gear: [
      { id: 'cam', name: 'FX6' },
      { id: 'light', name: 'Light', category: 'Lighting', qty: 3 },
      { id: 'drone', name: 'Mavic', category: 'Drone' },
    ],
    kits: [{ id: 'set', name: 'Set', gear: ['cam', 'light', 'drone'], gearQty: { light: 2 } }],
    venues: [{ id: 'mill', name: 'Old mill', perms: { drones: 'no', lighting: 'ask' } }],
    bookings: [
      on('Harbour film', '2026-03-09', {
        endDate: '2026-03-10',
        crew: ['ana', 'ben'],
        crewStatus: { ben: 'declined' },
      }),
      on('Off', '2026-03-10', { status: 'Cancelled' }),
      on('Later', '2026-03-11'),
      on('This one', '2026-03-10'),
    ],
  });
  expect(Object.fromEntries(pickNotes({ id: 'This one', date: '2026-03-10', ...fields }))).toEqual(notes);
});
