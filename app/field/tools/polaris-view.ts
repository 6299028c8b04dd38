/** The Polaris tool, which helps to find true north at night. */
import { h } from '../../core/base/element';
import type { Geo } from '../../core/store/model';
import { polarisPosition } from '../polaris';
import { finder } from './finder';
import { withLocation } from './location-bar';
import { formatAngle, readouts } from './readouts';

/**
 * The position is worked out from the coordinates that `withLocation` hands to `draw`, so nothing
 * about the place is kept in this module.
 */
export const polaris = (body: HTMLElement): (() => void) => withLocation(body, draw);

function draw(view: HTMLElement, { lat, lon }: Geo): () => void {
  // Each call takes a new `Date`, so the finder gets the star's position for the moment it asks.
  // The card's figures come from the single call below and stay as they are until `draw` runs
  // again.
  const star = () => polarisPosition(new Date(), lat, lon);
  const { altitude, offsetFromNorth } = star();
  // An altitude of exactly 0° counts as below the horizon and shows the warning.
  const visible = altitude > 0;
  const aim = finder(star, 'Polaris');
  const card = h(
    'div',
    { class: 'card' },
    readouts(
      ['Altitude', formatAngle(altitude, 2)],
      ['True azimuth', formatAngle(offsetFromNorth, 2)],
      ['Latitude', formatAngle(lat, 2)],
    ),
    visible
      ? h(
          'p',
          null,
          `Polaris is ${formatAngle(altitude, 1)} above the horizon, ${formatAngle(Math.abs(offsetFromNorth), 1)} ${offsetFromNorth >= 0 ? 'east' : 'west'} of true north. Its height equals your latitude to within about ±1°, so it marks true north for aligning timelapse, star trackers and astro shoots.`,
        )
      : h(
          'p',
          { class: 'warn mild' },
          'Polaris is below the horizon from this latitude — it is only visible in the northern hemisphere.',
        ),
    h(
      'p',
      { class: 'muted small' },
      'Finding it: follow the two “pointer” stars at the end of the Big Dipper’s bowl, five times their spacing, to a modest star on the end of the Little Dipper’s handle. Cassiopeia’s W points to it from the other side.',
    ),
  );
  // The finder is created even when the star is below the horizon, but its element is only added
  // when there is something to aim at. Its `stop` is returned in both cases.
  view.append(visible ? h('div', { class: 'two' }, card, aim.el) : card);
  return aim.stop;
}
