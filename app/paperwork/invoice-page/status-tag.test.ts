import { expect, test } from 'vitest';
import { fmtDate } from '../../core/base/dates';
import { INVOICE } from '../document/fixtures/invoice';
import { fmt } from '../document/format';
import type { Snapshot } from '../document/snapshot';
import { statusTag } from './status-tag';

const TODAY = '2026-12-05';
const BALANCE = fmt(1539, '£');

test.each<[Partial<Snapshot>, string, string?]>([
  [{ due: TODAY }, `${BALANCE} due by ${fmtDate(TODAY)}`],
  [{ due: '2026-12-04' }, `${BALANCE} due, was due ${fmtDate('2026-12-04')}`, 'over'],
  [{ due: '' }, `${BALANCE} due`],
  [{ due: '2026-12-04', deposit: 1939 }, 'Paid, thank you', 'paid'],
  [{ due: '2026-12-04', status: 'Void' }, 'Void'],
  [{ status: 'Void', deposit: 1939 }, 'Void'],
  [{ due: '2026-12-04', lines: [] }, 'Nothing to pay'],
  [{ kind: 'quote', until: TODAY }, `Valid until ${fmtDate(TODAY)}`],
  [{ kind: 'quote', until: TODAY, status: 'Accepted' }, 'Accepted'],
  [{ kind: 'quote' }, 'Quote'],
])('%j reads "%s"', (fields, text, style) => {
  expect(statusTag({ ...INVOICE, ...fields }, TODAY)).toEqual({ text, style });
});
