/*
 * Checks the warnings that a venue's rules raise for a booking's equipment, and the age at which
 * confirmed rules turn stale. The table pairs equipment categories with the exact texts expected,
 * in the order in which the items first met a rule.
 */
import { expect, test } from 'vitest';
import { addDays, todayISO } from '../../core/base/dates';
import type { Permission, Venue } from '../../core/store/model';
import { isStale, venueWarnings } from './rules';

/**
 * `audio` and `dollies` are forbidden here although no equipment category maps to them, so 'Audio'
 * and 'Grip' must still raise nothing.
 */
const perms: Record<string, Permission> = {
  lighting: 'ask',
  drones: 'no',
  tripods: 'allowed',
  audio: 'no',
  dollies: 'no',
};
const venue: Venue = { id: 'one', name: 'Studio One', perms };

test.each<[string, (string | undefined)[], string[]]>([
  [
    'each rule warns once, for the first item that meets it',
    ['Lighting', 'Drone', 'drone'],
    [
      'Film lighting: needs approval at Studio One (your booking includes lighting gear)',
      'Drones: not allowed at Studio One (your booking includes drone gear)',
    ],
  ],
  [
    'a category can be in the plural',
    ['DRONES '],
    ['Drones: not allowed at Studio One (your booking includes drones gear)'],
  ],
  ['what is allowed is no warning', ['Support'], []],
  ['a rule without a level is none', ['Power'], []],
  ['most equipment falls under no rule', ['Audio', 'Grip', 'Other', 'constructor', undefined], []],
])('%s', (_, categories, texts) => {
  const items = categories.map((category, place) => ({ id: `item${place}`, category }));
  expect(venueWarnings(venue, items).map(({ text }) => text)).toEqual(texts);
  // A venue without `perms` must give no warnings for the same items.
  expect(venueWarnings({ id: 'two' }, items)).toEqual([]);
});

test('rules become stale after 180 days', () => {
  // The limit is exclusive: 180 days is still fresh, 181 is stale.
  expect([-180, -181].map(days => isStale(addDays(todayISO(), days)))).toEqual([false, true]);
});
