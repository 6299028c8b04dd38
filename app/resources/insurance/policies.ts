/** Totals and renewal status for insurance policies. Dates are compared as "YYYY-MM-DD" strings. */
import { ISO_DAY, daysBetween } from '../../core/base/dates';
import { amountOf } from '../../core/base/amount';
import { by, count } from '../../core/base/text';
import type { Policy } from '../../core/store/model';
import type { Tone } from '../../core/ui/components';

/** Suggestions for a policy's type, which is free text. */
export const COVER_TYPES = [
  'Equipment',
  'Public Liability',
  'Professional Indemnity',
  'Employers Liability',
  'Drone',
  'Vehicle',
  'Travel',
  'Business Interruption',
  'Other',
];

/** A renewal within this many days is highlighted. */
const SOON = 30;

/** Returns the renewal date, or an empty string if the policy has no valid one. */
export const renewalOf = ({ renewal }: Policy): string => (renewal && ISO_DAY.test(renewal) ? renewal : '');

const coversEquipment = ({ type }: Policy): boolean => /equip|gear|kit/i.test(type ?? '');

const inForce = (policy: Policy, today: string): boolean => !renewalOf(policy) || renewalOf(policy) >= today;

export const equipmentCover = (policies: readonly Policy[], today: string): number =>
  policies
    .filter(policy => coversEquipment(policy) && inForce(policy, today))
    .reduce((sum, { cover }) => sum + amountOf(cover), 0);

export const yearlyPremiums = (policies: readonly Policy[]): number =>
  policies.reduce((sum, { premium }) => sum + amountOf(premium), 0);

/** Sorts policies by renewal date, with undated ones last. */
export const byRenewal = (policies: readonly Policy[]): Policy[] =>
  [...policies].sort(by(policy => renewalOf(policy) || '9999-99-99'));

/** Returns the text and tone of the pill that shows a policy's remaining time. */
export function timeLeft(renewal: string, today: string): { words: string; tone: Tone } {
  const days = daysBetween(today, renewal);
  if (days < 0) return { words: `Expired ${-days}d ago`, tone: 'danger' };
  if (days === 0) return { words: 'Expires today', tone: 'pending' };
  return { words: `${count(days, 'day')} left`, tone: days <= SOON ? 'pending' : 'ok' };
}
