/*
 * Checks the insurance totals, renewal labels and sorting with plain policy objects. The functions
 * take today's date as an argument, so no clock is mocked.
 */
import { expect, test } from 'vitest';
import type { Policy } from '../../core/store/model';
import { byRenewal, equipmentCover, timeLeft, yearlyPremiums } from './policies';

const TODAY = '2026-03-28';
/**
 * Numbers the policies so that each has its own id.
 */
let made = 0;
const policy = (fields: Partial<Policy>): Policy => ({ id: `p${made++}`, ...fields });

// The last day still counts as covered, and so does a policy without a renewal date.
test.each<[Partial<Policy>, number, string]>([
  [{ type: 'Equipment' }, 5000, 'without a renewal date'],
  [{ type: 'Kit & gear all risks', renewal: TODAY }, 5000, 'on its last day'],
  [{ type: 'EQUIPMENT', renewal: '2026-03-27' }, 0, 'a day after it ran out'],
  [{ type: 'Public Liability' }, 0, 'of another type'],
  [{ type: 'Equipment', cover: '' }, 0, 'with no sum entered'],
  [{ type: 'Equipment', cover: 'ten thousand' }, 0, 'with a sum that is no number'],
])('%o counts %d towards the equipment cover: %s', (fields, expected) => {
  // The second policy always counts for 1, so an expected 0 shows that only the policy under test
  // was left out.
  const policies = [policy({ cover: 5000, ...fields }), policy({ type: 'Gear', cover: 1 })];
  expect(equipmentCover(policies, TODAY)).toBe(expected + 1);
});

test('premiums add up, ignoring empty values', () => {
  // An amount stored as text counts too: 1200.5 + 300 + 10 = 1510.5.
  const premiums = [1200.5, 300, '', undefined, '10'].map(premium => policy({ premium }));
  expect(yearlyPremiums(premiums)).toBe(1510.5);
});

// The highlight ends after 30 days, so 27 April is `pending` and 28 April is `ok`.
test.each([
  ['2026-03-25', 'Expired 3d ago', 'danger'],
  ['2026-03-28', 'Expires today', 'pending'],
  ['2026-03-29', '1 day left', 'pending'],
  ['2026-04-27', '30 days left', 'pending'],
  ['2026-04-28', '31 days left', 'ok'],
])('a policy that ends on %s: %s', (renewal, words, tone) =>
  expect(timeLeft(renewal, TODAY)).toEqual({ words, tone }),
);

test('the next to renew comes first, and those without a date keep their order at the end', () => {
  // `spring` isn't a date, so it is sorted with the undated policies.
  const renewals = ['', '2027-01-01', undefined, '2026-04-01', 'spring'];
  const policies = renewals.map((renewal, at) => policy({ renewal, policy: String(at) }));
  expect(byRenewal(policies).map(sorted => sorted.policy)).toEqual(['3', '1', '0', '2', '4']);
});
