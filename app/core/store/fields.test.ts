import { expect, test } from 'vitest';
import { readable } from './fields';

test('a record that pages can draw stays the very same', () => {
  const person = { id: 'a', name: 'Ana', rate: 450, phone: '', unknown: null };
  expect(readable('crew', person)).toBe(person);
  const onBreak = { id: 's', start: 1, end: null, breaks: [{ start: 2, end: null, planned: 30 }] };
  expect(readable('shifts', onBreak)).toBe(onBreak);
});

test.each([
  ['text that is a number', { address: 12 }, { address: '12' }],
  ['text that is nothing', { address: null, status: null, notes: ['x'] }, {}],
  ['ids that are no list', { crew: 'ana', gear: null, kits: { a: 1 } }, {}],
  ['ids among other things', { crew: ['ana', null, 7] }, { crew: ['ana'] }],
  [
    'lines that are no lines',
    { shots: [null, 'x', { id: 's', text: 'Wide', scene: null }] },
    { shots: [{ id: 's', text: 'Wide' }] },
  ],
  [
    'a phone number in a line that is a number',
    { hires: [{ id: 'h', phone: 123, email: {}, rate: 400 }] },
    { hires: [{ id: 'h', phone: '123', rate: 400 }] },
  ],
  ['a map that is a list', { gearQty: [1], checks: 'x', callSheet: null }, {}],
])('%s is read as what it can stand for, or left out', (_, fields, read) => {
  const booking = { id: 'b', date: '2026-03-03', later: 'kept' };
  expect(readable('bookings', { ...booking, ...fields } as never)).toEqual({ ...booking, ...read });
});

test('lines without an id get one each, the same on every device', () => {
  const read = () =>
    readable('bookings', {
      id: 'b',
      date: '2026-03-03',
      deliverables: [{ name: 'Film' }, { id: 'd', name: 'Cut' }, { name: 'Film' }],
    } as never).deliverables;
  expect(read()).toMatchObject([{ name: 'Film' }, { id: 'd', name: 'Cut' }, { name: 'Film' }]);
  expect(new Set(read()?.map(({ id }) => id)).size).toBe(3);
  expect(read()).toEqual(read());
});
