/** The header of an item card or kit card. */
import { h, type Child } from '../../core/base/element';
import { facts } from '../../core/ui/facts';

/** Renders the name with a line of details below it, followed by the action buttons. */
export const cardHead = (
  name: string,
  about: (string | undefined | false)[],
  ...tools: Child[]
): HTMLElement =>
  h(
    'div',
    { class: 'gear-head' },
    h('div', { class: 'gear-words' }, h('b', null, name), h('p', { class: 'muted small' }, facts(...about))),
    tools,
  );
