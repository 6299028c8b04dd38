/** An SVG chart of the sun's altitude over one day. */
import { daysBetween, pad, ymd } from '../../core/base/dates';
import { svg } from '../../core/base/element';
import type { Geo } from '../../core/store/model';
import { getPosition, type SunTimes } from '../sun';

const SIZE = { width: 320, height: 150 };
const TOP = 12;
const HORIZON = 100;
const DAY = 1440;
/** Lower altitudes are clamped to this one, so that the curve stays inside the chart. */
const LOWEST = -30;

const x = (minute: number): number => (minute / DAY) * SIZE.width;
const y = (altitude: number): number => HORIZON - Math.max(LOWEST, altitude) * ((HORIZON - TOP) / 90);

/** @param midnight The start of the day in the device's time zone. */
export function arc({ lat, lon }: Geo, midnight: Date, times: SunTimes, shown: Date): SVGElement {
  // Position by clock time, as the axis labels do. On a DST change it differs from the time elapsed since midnight.
  const minuteOf = (when: Date): number =>
    daysBetween(ymd(midnight), ymd(when)) * DAY + when.getHours() * 60 + when.getMinutes();
  const heightAt = (when: Date | number): number => getPosition(new Date(when), lat, lon).altitude;
  const curve = Array.from({ length: DAY / 10 + 1 }, (_, at) => {
    const height = heightAt(new Date(midnight).setMinutes(at * 10));
    return `${at ? 'L' : 'M'}${x(at * 10).toFixed(1)} ${y(height).toFixed(1)}`;
  });
  const ticks = [times.sunrise, times.sunset].filter(when => !Number.isNaN(when.getTime())).map(minuteOf);
  const hour = (at: number, anchor: string): SVGElement =>
    svg('text', { x: x(at * 60), y: 144, 'text-anchor': anchor }, pad(at));
  return svg(
    'svg',
    {
      class: 'sun-arc',
      viewBox: `0 0 ${SIZE.width} ${SIZE.height}`,
      role: 'img',
      'aria-label': 'Sun elevation through the day',
    },
    svg('rect', { class: 'below', x: 0, y: HORIZON, width: SIZE.width, height: SIZE.height - HORIZON }),
    svg('line', { class: 'horizon', x1: 0, x2: SIZE.width, y1: HORIZON, y2: HORIZON }),
    ticks.map(minute =>
      svg('line', { class: 'tick', x1: x(minute), x2: x(minute), y1: TOP, y2: HORIZON + 6 }),
    ),
    svg('path', { class: 'curve', d: curve.join('') }),
    hour(0, 'start'),
    [6, 12, 18].map(at => hour(at, 'middle')),
    hour(24, 'end'),
    svg('circle', {
      class: 'sun',
      cx: x(Math.min(DAY, Math.max(0, minuteOf(shown)))),
      cy: y(heightAt(shown)),
      r: 7,
    }),
  );
}
