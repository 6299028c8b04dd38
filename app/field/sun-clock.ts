/** Sun times are shown in the device's time zone. For a distant location the zone is named, to avoid misreading. */
import { fmtTime } from '../core/base/dates';

interface SunClock {
  /** True if the location's solar time differs from the device's clock by more than 1.5 hours. */
  far: boolean;
  /** The name of the device's time zone, such as "CET". It is empty unless `far` is true. */
  zone: string;
  /**
   * True if the location's solar time is more than 3 hours off the device's clock. With a smaller difference, a `far`
   * location may still be in the device's time zone, like Madrid in summer.
   */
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

/** Returns the hours between the location's solar time and the device's clock (0–12), or NaN without a longitude. */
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
    return ''; // If Intl can't name the zone, show the times without it.
  }
}
