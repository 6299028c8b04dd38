/** The settings that hours are measured against: the standard working day and the approved break per day. */
import { lsGet, lsSet } from '../../core/store/device';
import type { Booking } from '../../core/store/model';

const STANDARD_DAY = 'huvo-stdday';
const DEFAULT_BREAK = 'huvo-breakdefault';

/** Returns the standard working day in hours. Anything beyond it is overtime. */
export function standardDay(): number {
  const hours = Number(lsGet(STANDARD_DAY));
  return hours >= 1 && hours <= 24 ? hours : 10;
}
export const saveStandardDay = (hours: number): void => void lsSet(STANDARD_DAY, String(hours));

/** Returns the approved break per day in minutes, for bookings that don't set their own. */
export const defaultBreak = (): number => Number(lsGet(DEFAULT_BREAK)) || 30;
export const saveDefaultBreak = (minutes: number): void => void lsSet(DEFAULT_BREAK, String(minutes));

/** Returns this booking's approved break per day in minutes. Zero is a valid allowance. */
export const allowanceFor = (booking?: Pick<Booking, 'breakMinutes'> | null): number => {
  const own = booking?.breakMinutes;
  return own == null || own === '' ? defaultBreak() : Number(own);
};
