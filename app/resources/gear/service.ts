/** Calculates service dates and alerts for equipment. Nothing here is cached or stored. */
import { ISO_DAY, daysUntil, fmtDate, fmtShort, parseISO, todayISO, ymd } from '../../core/base/dates';
import { db } from '../../core/store/database';
import type { GearItem, ServiceEntry } from '../../core/store/model';

/** The kinds of service log entry, with their labels. */
export const LOG_KINDS: [kind: string, words: string][] = [
  ['service', '🔧 Service'],
  ['clean', '🧽 Sensor / lens clean'],
  ['calibration', '🎯 Calibration'],
  ['check', '✅ Check / test'],
  ['repair', '🛠 Repair'],
  ['firmware', '⬆️ Firmware update'],
  ['other', '📝 Other'],
];

/** These kinds of entry restart the service interval. A repair doesn't. */
const SERVICES = ['service', 'clean', 'calibration', 'check'];

/** A service or warranty alert appears this many days before the date. */
const SERVICE_SOON = 30;
const WARRANTY_SOON = 60;
/** An expired warranty is reported for this many days. */
const WARRANTY_OVER = 30;

export interface ServiceState {
  level: 'due' | 'soon';
  text: string;
}

const dayOr = (day: string | undefined): string => (day && ISO_DAY.test(day) ? day : '');

export const serviceLogOf = ({ log }: GearItem): ServiceEntry[] => (Array.isArray(log) ? log : []);

/** Adds months to a date. If the target month is too short, returns its last day. */
export function monthsLater(day: string, months: number): string {
  const start = parseISO(day);
  const [year, month] = [start.getFullYear(), start.getMonth() + Math.trunc(months)];
  const lastDay = new Date(year, month + 1, 0).getDate();
  return ymd(new Date(year, month, Math.min(start.getDate(), lastDay)));
}

/** Returns the date of the item's last service, or an empty string. */
export const lastService = (item: GearItem): string =>
  serviceLogOf(item)
    .filter(({ kind }) => SERVICES.includes(kind ?? ''))
    .reduce((last, { date }) => (dayOr(date) > last ? dayOr(date) : last), '');

/** Returns the service interval in whole months, or 0 if there is none. */
export function serviceInterval({ serviceEvery }: GearItem): number {
  const months = Math.trunc(Number(serviceEvery ?? 0));
  return months >= 1 ? months : 0;
}

/** Returns the date when the next service is due, or an empty string if it can't be calculated. */
export function serviceDue(item: GearItem): string {
  const interval = serviceInterval(item);
  const start = lastService(item) || dayOr(item.purchased);
  return interval && start ? dayOr(monthsLater(start, interval)) : '';
}

/** Formats a date, and includes the year if it isn't the current one. Services and warranties can be years away. */
export const fmtServiceDate = (day: string): string =>
  day.slice(0, 4) === todayISO().slice(0, 4) ? fmtShort(day) : fmtDate(day);

/** Returns an item's alerts, with the service alert before the warranty alert. */
export function serviceState(item: GearItem): ServiceState[] {
  const states: ServiceState[] = [];
  const due = serviceDue(item);
  if (due && daysUntil(due) <= 0)
    states.push({ level: 'due', text: `Service overdue (was due ${fmtServiceDate(due)})` });
  else if (due && daysUntil(due) <= SERVICE_SOON)
    states.push({ level: 'soon', text: `Service due ${fmtShort(due)}` });

  const warranty = dayOr(item.warranty);
  const left = warranty ? daysUntil(warranty) : Infinity;
  if (left >= -WARRANTY_OVER && left <= WARRANTY_SOON)
    states.push({ level: 'soon', text: `Warranty ${left < 0 ? 'ended' : 'ends'} ${fmtShort(warranty)}` });
  return states;
}

/** Returns every item that has an alert, together with its alerts. */
export const serviceAlerts = (): { g: GearItem; states: ServiceState[] }[] =>
  db.gear.map(g => ({ g, states: serviceState(g) })).filter(({ states }) => states.length > 0);
