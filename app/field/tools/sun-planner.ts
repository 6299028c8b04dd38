/** The sun planner tool: a day's sunrise, sunset and twilight times, and the sun's position at any minute. */
import { DAY_LIMITS, fmtTime, noonOf, parseISO, todayISO } from '../../core/base/dates';
import { h, nodes } from '../../core/base/element';
import type { Geo } from '../../core/store/model';
import { button, kv } from '../../core/ui/components';
import { dayLength, daylightName } from '../daylight';
import { getPosition, getTimes, type SunTimes } from '../sun';
import { arc } from './elevation-chart';
import { finder } from './finder';
import { withLocation } from './location-bar';
import { formatAngle, formatAzimuth, readouts } from './readouts';

/** The selected date. An empty string means today, so that the planner follows the date past midnight. */
let chosen = '';

export const sun = (body: HTMLElement): (() => void) => withLocation(body, planner);

/**
 * What is shown follows from two values: the module's `chosen` date, which outlasts this view, and
 * `scrub`, which doesn't. Handlers change one of them and then redraw, and `day`, `isLive` and
 * `shown` derive the rest at each call.
 */
function planner(view: HTMLElement, place: Geo): () => void {
  const { lat, lon } = place;
  const sunAt = (when: Date) => getPosition(when, lat, lon);
  // The finder aims at where the sun is now, whatever date or time is selected in the planner.
  const aim = finder(() => sunAt(new Date()), 'the sun');
  /** The slider's position in minutes after midnight, or null until the user moves it. */
  let scrub: number | null = null;

  const live = h('div', { class: 'stack' });
  const times = h('div', { class: 'card' });
  const slider = h('input', {
    type: 'range',
    min: 0,
    max: 1439,
    step: 5,
    'aria-label': 'Scrub time of day',
    // Only the live part is redrawn, since the day's table does not depend on the time of day.
    // Leaving the slider's own value alone also keeps the drag undisturbed.
    oninput: () => {
      scrub = Number(slider.value);
      drawLive();
    },
  });
  // Created once, outside `draw`: a date input fires `change` for each segment typed, and replacing it would lose
  // focus.
  const date: HTMLInputElement = h('input', {
    type: 'date',
    ...DAY_LIMITS,
    onchange: () => choose(date.value),
    // `draw` leaves the box alone while it has focus, so any difference from the day in use is
    // settled here.
    onblur: () => (date.value = day()),
  });

  const day = (): string => chosen || todayISO();
  // True only while the planner follows the clock: the slider is untouched and the day is today.
  const isLive = (): boolean => scrub === null && day() === todayISO();
  const dayTimes = (): SunTimes => getTimes(noonOf(day()), lat, lon);

  // Picking today's date is stored as the empty string, so the planner moves on at midnight
  // instead of staying on a date that has become yesterday. Dropping the slider's position returns
  // the view to the current time, or to solar noon on another day.
  function choose(picked: string): void {
    chosen = picked === todayISO() ? '' : picked;
    scrub = null;
    draw();
  }

  function shown(): Date {
    if (isLive()) return new Date();
    if (scrub === null) return dayTimes().solarNoon;
    const minute = parseISO(day());
    // Minutes beyond 59 roll over into hours, so 750 becomes 12:30. This sets the local clock time
    // rather than adding elapsed time, which keeps the slider right on days when the clocks
    // change.
    minute.setMinutes(scrub);
    return minute;
  }

  function drawLive(): void {
    const moment = shown();
    const { azimuth, altitude } = sunAt(moment);
    const clock = fmtTime(moment);
    slider.setAttribute('aria-valuetext', clock);
    live.replaceChildren(
      h('p', { class: 'live-time' }, h('b', null, clock), isLive() ? ' now' : ' (scrubbed)'),
      readouts(
        ['Azimuth', formatAzimuth(azimuth)],
        ['Elevation', formatAngle(altitude, 1)],
        ['Light', daylightName(altitude)],
      ),
      arc(place, parseISO(day()), dayTimes(), moment),
    );
  }

  function draw(): void {
    // Writing to the box while the user types a date would undo the segments entered so far.
    if (document.activeElement !== date) date.value = day();
    const moment = shown();
    // The browser rounds this to the slider's step of 5: 12:03 is minute 723 and puts the thumb at
    // 725. The clock text comes from `moment`, so it still shows 12:03.
    slider.value = String(moment.getHours() * 60 + moment.getMinutes());
    drawLive();
    times.replaceChildren(...nodes(timesOf(dayTimes(), when => formatAzimuth(sunAt(when).azimuth))));
    aim.repaint();
  }

  /** Refreshes the live values. The controls are kept, so that aiming and typing aren't interrupted. */
  const tick = (): void => {
    // Nothing is redrawn on a hidden page, or once the user has picked another time or day. The
    // listener for `visibilitychange` calls this too, so a page that comes back is up to date at
    // once and need not wait for the next minute.
    if (!document.hidden && isLive()) draw();
  };
  const timer = setInterval(tick, 60_000);
  document.addEventListener('visibilitychange', tick);

  draw();
  view.append(
    h(
      'div',
      { class: 'two' },
      h(
        'div',
        { class: 'card' },
        live,
        slider,
        h(
          'div',
          { class: 'date-row' },
          h('label', null, h('span', { class: 'field-label' }, 'Date'), date),
          button('Now', () => choose('')),
        ),
      ),
      h('div', { class: 'stack' }, times, aim.el),
    ),
    h(
      'p',
      { class: 'muted small' },
      'Times are shown in this device’s time zone. Compass direction is magnetic unless you set the local declination.',
    ),
  );
  // The interval and the document listener would otherwise outlive the view and go on redrawing
  // detached elements.
  return () => {
    clearInterval(timer);
    document.removeEventListener('visibilitychange', tick);
    aim.stop();
  };
}

/**
 * An event that does not occur on this day arrives as an invalid `Date`. Its row stays in the
 * table with a dash for the time, and sunrise and sunset then omit the compass direction, which
 * could not be computed.
 */
function timesOf(times: SunTimes, directionAt: (when: Date) => string): (HTMLElement | null)[] {
  const { sunrise, sunset } = times;
  // Without a day length, the line under the table explains which event is missing instead.
  const length = dayLength(sunrise, sunset);
  const time = (when: Date) => h('b', null, fmtTime(when));
  const withDirection = (when: Date) => [
    happens(when) && h('span', { class: 'muted small' }, directionAt(when)),
    ' ',
    time(when),
  ];
  return [
    kv(
      ['First light', time(times.dawn)],
      ['Sunrise', withDirection(sunrise)],
      ['Golden hour ends', time(times.goldenHourEnd)],
      ['Solar noon', time(times.solarNoon)],
      ['Golden hour starts', time(times.goldenHour)],
      ['Sunset', withDirection(sunset)],
      ['Blue hour', time(times.blueHourStart)],
      ['Last light', time(times.dusk)],
    ),
    h('p', { class: 'muted' }, length ? `Day length ${length}` : polarNote(times)),
  ];
}

const happens = (when: Date): boolean => !Number.isNaN(when.getTime());

/**
 * Expects that at least one of the two events is missing, because sunrise is tested first and its
 * sentence says that there is no sunset.
 */
function polarNote({ sunrise, sunset }: SunTimes): string {
  if (happens(sunrise)) return 'Sun rises and does not set on this date at this latitude.';
  if (happens(sunset)) return 'Sun is already up, and sets on this date at this latitude.';
  return 'Sun does not rise or set on this date at this latitude.';
}
