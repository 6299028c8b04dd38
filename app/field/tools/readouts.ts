/** Renders a row of labelled values, large enough to read at arm's length. */
import { h, type Child } from '../../core/base/element';
import { compassPoint } from '../sky';

export const readouts = (...figures: [name: string, value: string][]): HTMLElement =>
  h(
    'div',
    { class: 'readouts' },
    figures.map(([name, value]) =>
      h('div', null, h('span', null, name), ' ', h('b', null, breakable(value))),
    ),
  );

/** Inserts `<wbr>` after each slash, because browsers don't wrap text such as "Blue/nautical" there. */
const breakable = (words: string): Child[] =>
  words.split(/(?<=\/)/).flatMap((word, at) => (at ? [h('wbr'), word] : [word]));

/** Formats an angle. It rounds twice, so that a tiny negative angle is shown as "0.0°" and not "-0.0°". */
export const formatAngle = (angle: number, digits = 0): string =>
  `${Number(angle.toFixed(digits)).toFixed(digits)}°`;

/** Formats an azimuth as "213° SSW". A value that rounds to 360° is shown as 0°. */
export const formatAzimuth = (azimuth: number): string =>
  `${formatAngle(Math.round(azimuth) % 360)} ${compassPoint(azimuth)}`;
