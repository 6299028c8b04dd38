/** Live figures in a row, large enough to read at arm's length. */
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

/** Browsers keep two words with a stroke between them on one line, however narrow it is. */
const breakable = (words: string): Child[] =>
  words.split(/(?<=\/)/).flatMap((word, at) => (at ? [h('wbr'), word] : [word]));

/** Never "-0.0°". */
export const degrees = (angle: number, digits = 0): string =>
  `${Number(angle.toFixed(digits)).toFixed(digits)}°`;

/** "213° SSW": whole degrees, of which there are 360. */
export const direction = (azimuth: number): string =>
  `${degrees(Math.round(azimuth) % 360)} ${compassPoint(azimuth)}`;
