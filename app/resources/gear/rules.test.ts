/*
 * Pins down how typed categories are tidied and how sorting, filtering and kit totals behave on
 * untidy equipment. The tests build plain records and pass them straight to the functions, so none
 * of them has to fill the database or draw a page. They share no state and can run in any order.
 */
import { expect, test } from 'vitest';
import type { GearItem, Kit } from '../../core/store/model';
import { catOf, tidyCategory } from './categories';
import { selectableFilter, sortedByCategory } from './inventory';
import { kitContents, kitQty } from './kits';

/**
 * The id doubles as the name, so the sorting test can check an order of names by listing ids.
 * `fields` is spread last and can override either.
 */
const item = (id: string, fields: Partial<GearItem> = {}): GearItem => ({ id, name: id, ...fields });

// An empty category is stored as an empty string but grouped under "Other", so the fallback is
// never written into the record.
test.each([
  ['LENSES', 'Lens', 'Lens'],
  [' drones ', 'Drone', 'Drone'],
  ['camera', 'Camera', 'Camera'],
  ['Batteries', 'Batteries', 'Batteries'],
  ['  ', '', 'Other'],
  [undefined, '', 'Other'],
])('the category %j is stored as %j and grouped under %j', (category, tidy, filed) => {
  expect(tidyCategory(category)).toBe(tidy);
  expect(catOf(item('a', { category }))).toBe(filed);
});

// "éclair" between "Alexa" and "Fuji" shows that accents don't push a name to the end, as
// comparing character codes would. "Bag" has no category and sorts under "Other", after "Lens".
test('items are sorted by category and name, however the category was typed', () => {
  const gear = [
    item('Zoom', { category: 'lenses' }),
    item('éclair', { category: 'Camera' }),
    item('Alexa', { category: 'cameras' }),
    item('Bag'),
    item('Prime', { category: 'Lens' }),
    item('Fuji', { category: 'Camera' }),
  ];
  expect(sortedByCategory(gear).map(({ id }) => id)).toEqual([
    'Alexa',
    'éclair',
    'Fuji',
    'Prime',
    'Zoom',
    'Bag',
  ]);
});

test('a filter whose chip is no longer shown is cleared', () => {
  const set = { category: 'Lens', place: 'Van' };
  const lens = item('a', { category: 'lenses', location: ' Van ' });
  // The item without a category adds "Other" as a second category, so the category filter stays.
  // The place matches although the location was typed with spaces around it.
  expect(selectableFilter([lens, item('b')], set)).toEqual(set);
  // With one category left, its chips are hidden and the category is cleared, but the place is
  // kept because a single place is enough for place chips.
  expect(selectableFilter([lens], set)).toEqual({ category: '', place: 'Van' });
  expect(selectableFilter([item('b'), item('c', { category: 'Grip' })], set)).toEqual({
    category: '',
    place: '',
  });
});

test('a kit is capped at the quantities owned, and skips deleted items', () => {
  const gear = new Map([
    ['lights', item('lights', { qty: 2, value: 100 })],
    ['cam', item('cam', { value: '1000' })],
  ]);
  // The kit asks for more lights than are owned, names a deleted item, and gives no quantity for
  // the camera, which then counts as 1.
  const kit: Kit = { id: 'k', gear: ['lights', 'gone', 'cam'], gearQty: { lights: 3, gone: 9 } };
  const { items, units, value } = kitContents(kit, gear);
  expect(items.map(its => [its.id, kitQty(kit, its)])).toEqual([
    ['lights', 2],
    ['cam', 1],
  ]);
  // The units are 2 + 1 = 3 and the value is 2 × 100 + 1 × 1000 = 1200. The camera's value is a
  // string, so this also checks that it is added as a number.
  expect([units, value]).toEqual([3, 1200]);
});
