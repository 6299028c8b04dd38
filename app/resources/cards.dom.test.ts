/*
 * Checks the card cache of `keptCards`: which records are rendered again after a change, and what
 * takes the place of a card whose rendering throws.
 */
import { expect, test, vi } from 'vitest';
import { h } from '../core/base/element';
import { changeSetting } from '../core/store/database';
import { inMoney } from '../core/store/queries';
import { keptCards } from './cards';

const edit = vi.fn();

test('a card is reused until something it shows changes', () => {
  const made: string[] = [];
  const cards = keptCards(({ id, value }: { id: string; value: number }, booked: number) => {
    made.push(id);
    return h('li', null, `${id} ${inMoney(value)} ${booked}`);
  }, edit);
  const records = [
    { id: 'cam', value: 10 },
    { id: 'light', value: 20 },
  ];
  let booked = 1;
  const draw = (): string[] => {
    // `made` is emptied before each pass, so the result lists just the ids rendered in that pass.
    made.length = 0;
    cards(records, ({ id }) => (id === 'cam' ? booked : 0));
    return made;
  };
  expect(draw()).toEqual(['cam', 'light']);
  expect(draw()).toEqual([]);
  // The record is changed in place. The cache notices because it compares serialised content, not
  // object identity.
  Object.assign(records[1] ?? {}, { value: 30 });
  expect(draw()).toEqual(['light']);
  booked = 2;
  expect(draw()).toEqual(['cam']);
  // The currency is part of every card's cache key, so both cards are rendered again although
  // neither record changed.
  changeSetting('profile', profile => (profile.currency = '£'));
  expect(draw()).toEqual(['cam', 'light']);
});

test('a record that can’t be rendered costs its own card, which still opens its form', () => {
  // Keeps the one expected error out of the test output and lets the test count it.
  const logged = vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  const [bad, good] = [{ id: 'bad', name: 'Pier' }, { id: 'good' }];
  const cards = keptCards((record: { id: string; name?: string }) => {
    if (record === bad) throw new URIError('URI malformed');
    return h('li', null, record.id);
  }, edit)([bad, good]);
  expect([...cards.values()].map(({ textContent }) => textContent)).toEqual([
    '“Pier” can’t be shown, because something in it is damaged.Open',
    'good',
  ]);
  expect(logged).toHaveBeenCalledOnce();
  // The button in the replacement card must pass on the record itself, so that the user can repair
  // it.
  cards.get('bad')?.querySelector('button')?.click();
  expect(edit).toHaveBeenCalledWith(bad);
});
