/** The remote's list of script lines, with the line that is being read lit. */
import { h } from '../../core/base/element';
import type { Script } from '../../core/store/model';
import { analyse, type PrompterLine } from '../script-lines';
import type { DirectionsDisplay } from '../settings';

export interface RemoteLineList {
  readonly el: HTMLElement;
  lines(): PrompterLine[];
  /** Builds the list again if the script, the speaker or the use of directions has changed. */
  update(script: Script | null | undefined, focus: string, dirs: DirectionsDisplay): void;
  /** @param follow whether to keep the lit line in view */
  light(line: string | undefined, follow: boolean): void;
}

export function remoteLineList(goto: (line: string) => void): RemoteLineList {
  const el = h('ol', { class: 'pr-rlist', 'aria-label': 'The script: tap a line to go to it' });
  let lines: PrompterLine[] = [];
  let items = new Map<string, HTMLElement>();
  let key = '';
  let lit: HTMLElement | undefined;
  let following = false;

  return {
    el,
    lines: () => lines,
    update(script, focus, dirs) {
      const wanted = JSON.stringify([script?.rev || script?.imported, script?.paras.length, focus, dirs]);
      if (wanted === key) return;
      key = wanted;
      lit = undefined;
      lines = analyse(script, focus, dirs);
      items = new Map(
        lines.map(({ id, role, speaker, text }) => {
          const words = role === 'cue' ? speaker || text : text;
          const line = h(
            'button',
            { type: 'button', class: role, dir: 'auto', onclick: () => goto(id) },
            words,
          );
          return [id, h('li', null, line)];
        }),
      );
      el.replaceChildren(...items.values());
    },
    light(line, follow) {
      const item = line === undefined ? undefined : items.get(line);
      if (item === lit && follow === following) return;
      lit?.removeAttribute('aria-current');
      lit = item;
      following = follow;
      item?.setAttribute('aria-current', 'true');
      if (follow) item?.scrollIntoView({ block: 'center', behavior: 'smooth' });
    },
  };
}
