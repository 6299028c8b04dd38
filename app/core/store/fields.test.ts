import { expect, test } from 'vitest';
import { readable } from './fields';
import { normalise } from './shape';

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
  ['documents that are not objects', { quote: 'x', invoice: [], budget: null }, {}],
  [
    'an invoice with damaged fields',
    {
      invoice: {
        number: 7,
        lines: 'x',
        payments: [null, { id: 'p', amount: [5], note: 1 }],
        paidAt: null,
        notes: {},
      },
      budget: { lines: [{ id: 'l', desc: {}, rate: '12' }], skip: 'x' },
    },
    {
      invoice: { number: '7', payments: [{ id: 'p', note: '1' }], paidAt: null },
      budget: { lines: [{ id: 'l', rate: '12' }] },
    },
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

test.each([
  ['billing', { payMethods: null, dayRate: '', later: [1] }, { payMethods: null, dayRate: '', later: [1] }],
  ['billing', { payMethods: 'x', terms: null, venmo: 5 }, { venmo: '5' }],
  [
    'billing',
    { payMethods: [3, { type: 'bank', iban: 123 }] },
    { payMethods: [{ type: 'bank', iban: '123' }] },
  ],
  ['priceList', { list: {}, region: [] }, { list: null, region: '' }],
  [
    'priceList',
    { list: [null, { id: 'a', cat: 1, price: {} }] },
    { list: [{ id: 'a', cat: '1' }], region: '' },
  ],
] as const)('%s stored as %j is read as %j', (key, stored, read) => {
  expect(normalise({ [key]: stored })[key]).toEqual(read);
});
