/** When an item was last looked after, and what about it wants attention. Worked out afresh at every question. */
import { DAY_FORM, daysUntil, fmtDate, fmtShort, parseISO, todayISO, ymd } from '../../core/base/dates';
import { db } from '../../core/store/database';
import type { GearItem, ServiceEntry } from '../../core/store/model';

/** The kinds of log entries. */
export const LOG_KINDS: [kind: string, words: string][] = [
  ['service', '🔧 Service'],
  ['clean', '🧽 Sensor / lens clean'],
  ['calibration', '🎯 Calibration'],
  ['check', '✅ Check / test'],
  ['repair', '🛠 Repair'],
  ['firmware', '⬆️ Firmware update'],
  ['other', '📝 Other'],
];

/** Those that restart the service interval. After a repair, a service is still due. */
const SERVICES = ['service', 'clean', 'calibration', 'check'];

/** Up to so many days ahead, a service wants attention. */
const SERVICE_SOON = 30;
const WARRANTY_SOON = 60;
/** For so many days, the end of a warranty is news. */
const WARRANTY_OVER = 30;

export interface ServiceState {
  level: 'due' | 'soon';
  text: string;
}

const dayOr = (day: string | undefined): string => (day && DAY_FORM.test(day) ? day : '');

export const logOf = ({ log }: GearItem): ServiceEntry[] => (Array.isArray(log) ? log : []);

/** The same day so many months on, or the last day of a shorter month. */
export function monthsLater(day: string, months: number): string {
  const start = parseISO(day);
  const [year, month] = [start.getFullYear(), start.getMonth() + Math.trunc(months)];
  const lastDay = new Date(year, month + 1, 0).getDate();
  return ymd(new Date(year, month, Math.min(start.getDate(), lastDay)));
}

/** The day an item was last looked after, or nothing. */
export const lastService = (item: GearItem): string =>
  logOf(item)
    .filter(({ kind }) => SERVICES.includes(kind ?? ''))
    .reduce((last, { date }) => (dayOr(date) > last ? dayOr(date) : last), '');

/** Whole months between services, or 0 for none. */
export function serviceInterval({ serviceEvery }: GearItem): number {
  const months = Math.trunc(Number(serviceEvery ?? 0));
  return months >= 1 ? months : 0;
}

/** The day the next service is due, or nothing. */
export function serviceDue(item: GearItem): string {
  const interval = serviceInterval(item);
  const start = lastService(item) || dayOr(item.purchased);
  return interval && start ? dayOr(monthsLater(start, interval)) : '';
}

/** Services and warranties lie years apart: a day of another year says which. */
export const dayOfYears = (day: string): string =>
  day.slice(0, 4) === todayISO().slice(0, 4) ? fmtShort(day) : fmtDate(day);

/** What wants attention, the service first. */
export function serviceState(item: GearItem): ServiceState[] {
  const states: ServiceState[] = [];
  const due = serviceDue(item);
  if (due && daysUntil(due) <= 0)
    states.push({ level: 'due', text: `Service overdue (was due ${dayOfYears(due)})` });
  else if (due && daysUntil(due) <= SERVICE_SOON)
    states.push({ level: 'soon', text: `Service due ${fmtShort(due)}` });

  const warranty = dayOr(item.warranty);
  const left = warranty ? daysUntil(warranty) : Infinity;
  if (left >= -WARRANTY_OVER && left <= WARRANTY_SOON)
    states.push({ level: 'soon', text: `Warranty ${left < 0 ? 'ended' : 'ends'} ${fmtShort(warranty)}` });
  return states;
}

/** Every item that wants attention, and why. */
export const serviceAlerts = (): { g: GearItem; states: ServiceState[] }[] =>
  db.gear.map(g => ({ g, states: serviceState(g) })).filter(({ states }) => states.length > 0);
