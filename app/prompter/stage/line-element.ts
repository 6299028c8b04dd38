/** Renders one line of the script. */
import { h } from '../../core/base/element';
import { directionsIn } from '../directions';
import type { PrompterLine } from '../script-lines';
import { P } from '../settings';

export function lineElement(line: PrompterLine): HTMLElement {
  const { id, role, colour, inline, speaker } = line;
  const hidden = (role === 'cue' && !P.names) || (role === 'dir' && P.dirs === 'hide');
  return h(
    'p',
    {
      class: `pr-line r-${role}`,
      'data-id': id,
      hidden,
      // Each line gets its own direction, because a script can mix Arabic or Hebrew with English.
      dir: 'auto',
      style: colour && `--speaker: ${colour}`,
    },
    // `bdi` isolates the speaker's name, which would otherwise decide the direction of the whole line.
    inline && P.names && speaker && h('b', { class: 'pr-who' }, h('bdi', null, speaker)),
    pieces(line),
  );
}

/** Cuts the text wherever a direction or an emphasis starts or ends. */
function pieces({ text, marks }: PrompterLine): (HTMLElement | string)[] {
  const directions = directionsIn(text);
  const cuts = [0, text.length, ...directions.flat(), ...marks.flatMap(([start, end]) => [start, end])];
  const points = [...new Set(cuts.map(cut => Math.min(cut, text.length)))].sort((a, b) => a - b);
  return points.slice(1).map((end, place) => {
    const start = points[place] ?? 0;
    const covers = ([from, to]: readonly [number, number, ...unknown[]]): boolean =>
      from <= start && to >= end;
    const letters = marks.filter(covers).flatMap(mark => mark[2].split(''));
    const classes = [
      ...(directions.some(covers) ? ['pr-dir'] : []),
      ...new Set(letters.map(letter => `em-${letter}`)),
    ];
    const piece = text.slice(start, end);
    return classes.length ? h('span', { class: classes.join(' ') }, piece) : piece;
  });
}
