/** The Field section, with one tab for each on-location tool. */
import { h } from '../core/base/element';
import type { Section } from '../core/ui/section';
import './tools/tools.css';
import { polaris } from './tools/polaris-view';
import { range } from './tools/range-finder';
import { noise } from './tools/sound-meter';
import { sun } from './tools/sun-planner';
import { wb } from './tools/white-balance';

/** Renders a tool into `body`, and returns a function that stops its sensors and timers. */
type Draw = (body: HTMLElement) => () => void;

const TOOLS: readonly (readonly [id: string, icon: string, name: string, draw: Draw])[] = [
  ['sun', '☀', 'Sun', sun],
  ['polaris', '★', 'Polaris', polaris],
  ['wb', '🌡', 'WB', wb],
  ['noise', '🔊', 'Noise', noise],
  ['range', '📏', 'Range', range],
];

/** The selected tool. It is module state, so that it survives a visit to another section. */
let open = 'sun';

function render(page: HTMLElement): () => void {
  let end: (() => void) | undefined;
  const body = h('div', { class: 'tool-body', id: 'field-tool', role: 'tabpanel' });
  const tabs = TOOLS.map(([id, icon, name, draw]) => {
    const tab = h(
      'button',
      {
        type: 'button',
        role: 'tab',
        'data-tool': id,
        'aria-controls': body.id,
        onclick: () => show(),
      },
      h('span', null, icon),
      ' ',
      h('span', null, name),
    );
    const show = (): void => {
      end?.();
      open = id;
      for (const other of tabs) other.tab.setAttribute('aria-selected', String(other.tab === tab));
      body.setAttribute('aria-label', name);
      body.replaceChildren();
      end = draw(body);
    };
    return { id, tab, show };
  });
  page.append(
    h('div', { class: 'page-head' }, h('h1', null, 'Field tools')),
    h(
      'div',
      { class: 'seg tools', role: 'tablist', 'aria-label': 'Field tools' },
      tabs.map(({ tab }) => tab),
    ),
    body,
  );
  tabs.find(({ id }) => id === open)?.show();
  return () => end?.();
}

export const field: Section = { id: 'field', label: 'Field', icon: '☀️', static: true, render };
