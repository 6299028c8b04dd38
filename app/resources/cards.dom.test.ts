import { expect, test } from 'vitest';
import { h } from '../core/base/element';
import { changeSetting } from '../core/store/database';
import { inMoney } from '../core/store/queries';
import { keptCards } from './cards';

test('a card is reused until something it shows changes', () => {
  const made: string[] = [];
  const cards = keptCards(({ id, value }: { id: string; value: number }, booked: number) => {
    made.push(id);
    return h('li', null, `${id} ${inMoney(value)} ${booked}`);
  });
  const records = [
    { id: 'cam', value: 10 },
    { id: 'light', value: 20 },
  ];
  let booked = 1;
  const draw = (): string[] => {
    made.length = 0;
    cards(records, ({ id }) => (id === 'cam' ? booked : 0));
    return made;
  };
  expect(draw()).toEqual(['cam', 'light']);
  expect(draw()).toEqual([]);
  Object.assign(records[1] ?? {}, { value: 30 });
  expect(draw()).toEqual(['light']);
  booked = 2;
  expect(draw()).toEqual(['cam']);
  changeSetting('profile', profile => (profile.currency = '£'));
  expect(draw()).toEqual(['cam', 'light']);
});
