/** What hours are measured against: the standard working day, and the break that is approved for a day. */
import { lsGet, lsSet } from '../../core/store/device';
import type { Booking } from '../../core/store/model';

const STANDARD_DAY = 'huvo-stdday';
const DEFAULT_BREAK = 'huvo-breakdefault';

/** Hours of a standard working day: overtime begins beyond it. */
export function standardDay(): number {
  const hours = Number(lsGet(STANDARD_DAY));
  return hours >= 1 && hours <= 24 ? hours : 10;
}
export const saveStandardDay = (hours: number): void => void lsSet(STANDARD_DAY, String(hours));

/** Minutes of approved break a day, for a booking that sets none. */
export const defaultBreak = (): number => Number(lsGet(DEFAULT_BREAK)) || 30;
export const saveDefaultBreak = (minutes: number): void => void lsSet(DEFAULT_BREAK, String(minutes));

/** Minutes of approved break for a day of this booking. None at all is an allowance, too. */
export const allowanceFor = (booking?: Pick<Booking, 'breakMinutes'> | null): number => {
  const own = booking?.breakMinutes;
  return own == null || own === '' ? defaultBreak() : Number(own);
};
