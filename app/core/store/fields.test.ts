import { expect, test } from 'vitest';
import type { ListName, RecordOf } from './model';
import { LISTS } from './schema';
import { normalise } from './shape';

const readable = <Name extends ListName>(list: Name, record: RecordOf<Name>) =>
  LISTS[list].read(record) as RecordOf<Name>;

const NOON = Date.parse('2026-03-03T12:00Z');
const aside = (field: string, value: unknown): object => ({ unreadable: [{ field, value }] });

test('a valid record is returned as it is', () => {
  const person = { id: 'a', name: 'Ana', rate: 450, phone: '', unknown: null };
  expect(readable('crew', person)).toBe(person);
  const onBreak = { id: 's', start: NOON, end: null, breaks: [{ start: NOON + 1, end: null, planned: 30 }] };
  expect(readable('shifts', onBreak)).toBe(onBreak);
});

test('a damaged timecode log keeps its notes, and loses a sync point without a count', () => {
  const log = {
    id: 'l',
    rate: 25,
    sync: { frames: '01:00:00:00', ms: NOON },
    notes: [{ id: 'n', text: ['One', 'Two'], at: '2026-03-03T12:00:00.000Z', frames: 'x', para: null }],
    script: { name: 'Spot', paras: [{ text: 'Hello', marks: [[0, 2, 'b'], 'x'] }, { id: 'p' }] },
  };
  const read = readable('logs', log as never);
  expect(read).toMatchObject({
    rate: '25',
    sync: null,
    notes: [{ id: 'n', text: 'One\nTwo', para: null }],
    script: {
      paras: [
        { text: 'Hello', marks: [[0, 2, 'b']] },
        { id: 'p', text: '' },
      ],
    },
  });
  expect(readable('logs', read)).toBe(read);
  expect(normalise({ logs: [{ id: 'l', script: { name: 'Empty' } }] }).logs[0]?.script?.paras).toEqual([]);
});

test.each([
  ['a number for text', { address: 12 }, { address: '12' }],
  ['empty values', { address: null, status: null, crew: '', gear: {}, callSheet: null }, {}],
  ['a list for notes', { notes: ['one', 'two'] }, { notes: 'one\ntwo' }],
  ['an address in parts', { address: { street: 'Quay St', no: 4, floor: null } }, { address: 'Quay St, 4' }],
  ['nested data for text', { notes: [{ a: 1 }] }, aside('notes', [{ a: 1 }])],
  ['a list for a status', { status: ['Shot'] }, aside('status', ['Shot'])],
  ['text for a list', { crew: 'ana' }, aside('crew', 'ana')],
  ['a list for a map', { gearQty: [1] }, aside('gearQty', [1])],
  ['ids among other values', { crew: ['ana', null, 7] }, { crew: ['ana'], ...aside('crew', [7]) }],
  [
    'lines among other values',
    { shots: [null, 'Close', { id: 's', text: 'Wide', scene: null }] },
    { shots: [{ id: 's', text: 'Wide' }], ...aside('shots', ['Close']) },
  ],
  [
    'wrong types inside a line',
    { hires: [{ id: 'h', phone: 123, email: true, rate: 400 }] },
    { hires: [{ id: 'h', phone: '123', rate: 400, ...aside('email', true) }] },
  ],
  [
    'a damaged link mark',
    {
      shared: {
        by: 7,
        at: null,
        producer: null,
        sent: { title: 'A', dates: {} },
        rows: { shots: ['s', null] },
      },
    },
    { shared: { by: '7', producer: null, sent: { title: 'A' }, rows: { shots: ['s'] } } },
  ],
  ['null in a schedule', { callSheet: { schedule: [null] } }, { callSheet: { schedule: [] } }],
  [
    'a second fault',
    { crew: 'ana', ...aside('crew', 5) },
    { unreadable: [5, 'ana'].map(value => ({ field: 'crew', value })) },
  ],
])('%s: converted or set aside, once', (_, fields, expected) => {
  const booking = { id: 'b', date: '2026-03-03', later: 'kept' };
  const read = readable('bookings', { ...booking, ...fields } as never);
  expect(read).toEqual({ ...booking, ...expected });
  expect(readable('bookings', read)).toBe(read);
});

test.each([
  [{ start: null }, { start: NOON, end: NOON }],
  [
    { start: true, end: NOON + 5 },
    { start: NOON + 5, end: NOON + 5, ...aside('start', true) },
  ],
  [
    { start: 42, end: null },
    { start: NOON, end: NOON, ...aside('start', 42) },
  ],
  [
    { start: NOON - 5, end: 1e18 },
    { start: NOON - 5, end: NOON - 5, ...aside('end', 1e18) },
  ],
  [
    { start: NOON, breaks: [{ start: 'x' }] },
    { start: NOON, breaks: [{ start: NOON, end: NOON, ...aside('start', 'x') }] },
  ],
])('a shift with %j neither runs on nor adds hours', (times, expected) => {
  const shift = { id: 's', date: '2026-03-03', breaks: [] };
  const read = readable('shifts', { ...shift, ...times } as never);
  expect(read).toEqual({ ...shift, ...expected });
  expect(readable('shifts', read)).toBe(read);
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
  ['billing', { payMethods: 'x', terms: null, venmo: 5 }, { venmo: '5', ...aside('payMethods', 'x') }],
  [
    'billing',
    { payMethods: [3, { type: 'bank', iban: 123 }] },
    { payMethods: [{ type: 'bank', iban: '123' }], ...aside('payMethods', [3]) },
  ],
  [
    'billing',
    { payMethods: [{ type: 'bank' }, { type: 'bank', id: 'bank#2' }, { type: 'bank' }] },
    { payMethods: [{ type: 'bank' }, { type: 'bank', id: 'bank#2' }, { type: 'bank', id: 'bank#3' }] },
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
