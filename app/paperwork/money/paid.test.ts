import { afterEach, expect, test, vi } from 'vitest';
import { ymd } from '../../core/base/dates';
import { mergeDb, sameCopy } from '../../core/store/merge';
import { plugSettlement } from '../../core/store/merge-payments';
import { blank, type Database, type MoneyDocument } from '../../core/store/model';
import { settledAfterMerge } from './paid';

afterEach(() => void vi.unstubAllEnvs());

test('devices in two time zones agree on the payment that an addition to a paid invoice leaves', () => {
  plugSettlement(settledAfterMerge);
  const paidAt = Date.parse('2026-03-04T23:30Z');
  const line = { id: 'day', qty: 1, price: 1000 };
  const copyWith = (changed: MoneyDocument, updatedAt: number, ...fields: string[]): Database => {
    const times = {
      at: updatedAt,
      since: 1,
      fields: Object.fromEntries(fields.map(field => [field, updatedAt])),
    };
    const invoice = {
      number: 'INV-1',
      status: 'Sent',
      lines: [line],
      ...changed,
      updatedAt,
      fieldTimes: times,
    };
    return { ...blank(), bookings: [{ id: 'b', date: '2026-03-01', invoice, updatedAt: 1 }] };
  };
  const paid = copyWith({ status: 'Paid', paidAt }, paidAt, 'status');
  const longer = copyWith({ lines: [line, { id: 'travel', qty: 1, price: 50 }] }, paidAt + 1, 'lines/travel');

  const mergeIn = (zone: string, ...copies: [Database, Database]): Database => {
    vi.stubEnv('TZ', zone);
    return mergeDb(...copies);
  };
  let east = mergeIn('Asia/Tokyo', paid, longer);
  expect(ymd(paidAt)).toBe('2026-03-05');
  let west = mergeIn('America/New_York', longer, paid);
  expect(ymd(paidAt)).toBe('2026-03-04');
  expect(west.bookings[0]?.invoice?.payments).toMatchObject([{ amount: 1000 }]);
  east = mergeIn('Asia/Tokyo', east, west);
  west = mergeIn('America/New_York', west, east);
  expect(sameCopy(east, west)).toBe(true);
  expect(mergeIn('Asia/Tokyo', east, west)).toEqual(east);
  expect(east.bookings[0]?.invoice?.payments).toHaveLength(1);
});
