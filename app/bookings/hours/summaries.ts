/** Totals hours by week and by project for the charts. */
import { addDays, parseISO, ymd } from '../../core/base/dates';
import { groupBy } from '../../core/base/text';
import type { Shift } from '../../core/store/model';
import { breakMs, hrs, weekStart, workedMs } from './shifts';

export interface Week {
  monday: string;
  worked: number;
  breaks: number;
  /** The number of distinct dates worked. */
  days: number;
}

/** Returns the last `count` weeks including the current one, oldest first. */
export function lastWeeks(shifts: Shift[], count: number, now = new Date()): Week[] {
  const weeks = groupBy(shifts, ({ date }) => ymd(weekStart(parseISO(date))));
  const last = ymd(weekStart(now));
  return Array.from({ length: count }, (_, at) => {
    const monday = addDays(last, 7 * (at + 1 - count));
    const own = weeks.get(monday) ?? [];
    return {
      monday,
      worked: own.reduce((sum, shift) => sum + workedMs(shift, now.getTime()), 0),
      breaks: own.reduce((sum, shift) => sum + breakMs(shift, now.getTime()), 0),
      days: new Set(own.map(({ date }) => date)).size,
    };
  });
}

/** Returns the y axis maximum and the grid step, both in hours. */
export function hoursAxis(weeks: Week[]): { top: number; step: number } {
  const most = Math.max(1, ...weeks.map(({ worked }) => hrs(worked)));
  // A clock left running can put thousands of hours into one week, so cap the grid at ten steps.
  const step = most <= 10 ? 2 : most <= 25 ? 5 : most <= 50 ? 10 : 20 * Math.ceil(most / 200);
  return { top: Math.ceil(most / step) * step, step };
}

interface ProjectHours {
  name: string;
  worked: number;
}

/** The most bars to show. Beyond that, the smallest projects are merged into "Other". */
const MAX_BARS = 8;

export function hoursByProject(
  shifts: Shift[],
  nameOf: (shift: Shift) => string,
  now = Date.now(),
): ProjectHours[] {
  const total = (list: Shift[]): number => list.reduce((sum, shift) => sum + workedMs(shift, now), 0);
  const projects = [...groupBy(shifts, ({ bookingId }) => bookingId ?? '').values()]
    .map(list => ({ name: nameOf(list[0] as Shift), worked: total(list) }))
    .sort((a, b) => b.worked - a.worked);
  if (projects.length <= MAX_BARS) return projects;
  const rest = projects.splice(MAX_BARS - 1);
  return [...projects, { name: 'Other', worked: rest.reduce((sum, { worked }) => sum + worked, 0) }];
}
