/** Sun times are shown on the device's own clock. Far from home that clock is named, so that nobody misreads it. */
import { fmtTime } from '../core/base/dates';

interface SunClock {
  /** Whether the place is plainly on another clock than this device. */
  far: boolean;
  /** The device's zone, as in "CET"; empty unless the place is far. */
  zone: string;
  /** True beyond 3 hours. A nearer place can be far and still in this zone, like Madrid in summer. */
  otherZone: boolean;
  fmt: (when: Date | null | undefined) => string;
}

export function sunClock(date: Date, lon: number | null | undefined): SunClock {
  const hours = hoursApart(date, lon);
  const zone = hours > 1.5 ? zoneName(date) : '';
  const fmt: SunClock['fmt'] = when => {
    const time = fmtTime(when);
    return zone && time !== '—' ? `${time} ${zone}` : time;
  };
  return { far: zone !== '', zone, otherZone: hours > 3, fmt };
}

/** Between the place's sun and the device's clock, the shorter way round the day; NaN without a longitude. */
function hoursApart(date: Date, lon: number | null | undefined): number {
  if (typeof lon !== 'number') return NaN;
  const deviceOffset = -date.getTimezoneOffset() / 60;
  return Math.abs(((((lon / 15 - deviceOffset) % 24) + 36) % 24) - 12);
}

function zoneName(date: Date): string {
  try {
    const parts = new Intl.DateTimeFormat(undefined, { timeZoneName: 'short' }).formatToParts(date);
    return parts.find(part => part.type === 'timeZoneName')?.value ?? '';
  } catch {
    return ''; // Without a name the times are shown as they are at home.
  }
}
