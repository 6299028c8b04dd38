/** The start-up reminder that equipment is overdue for a service. */
import { lsGet, lsSet } from '../../core/store/device';
import { time } from '../../core/store/shape';
import { remind } from '../../core/ui/messages';
import { serviceAlerts } from './service';

const NUDGED_AT = 'huvo-service-nudge';
const REMIND_EVERY = 3 * 86_400_000;

/** Shows the reminder at most every three days, and only for services that are overdue. */
export function serviceNudge(): void {
  const overdue = serviceAlerts().filter(({ states }) => states.some(({ level }) => level === 'due')).length;
  if (!overdue || Date.now() - time(lsGet(NUDGED_AT)) < REMIND_EVERY) return;
  lsSet(NUDGED_AT, String(Date.now()));
  const words = overdue === 1 ? '1 item is' : `${overdue} items are`;
  remind(`${words} overdue for service. Equipment page.`, 2500);
}
