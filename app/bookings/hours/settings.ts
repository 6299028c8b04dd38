/** What hours are measured against: the standard working day, and the break that is approved for a day. */
import { lsGet } from '../../core/store/device';
import type { Booking } from '../../core/store/model';

export const STANDARD_DAY = 'huvo-stdday';
export const DEFAULT_BREAK = 'huvo-breakdefault';

/** Hours of a standard working day: overtime begins beyond it. */
export function standardDay(): number {
  const hours = Number(lsGet(STANDARD_DAY));
  return hours >= 1 && hours <= 24 ? hours : 10;
}

/** Minutes of approved break a day, for a booking that sets none. */
export const defaultBreak = (): number => Number(lsGet(DEFAULT_BREAK)) || 30;

/** Minutes of approved break for a day of this booking. None at all is an allowance, too. */
export const allowanceFor = (booking?: Pick<Booking, 'breakMinutes'> | null): number => {
  const own = booking?.breakMinutes;
  return own == null || own === '' ? defaultBreak() : Number(own);
};
