/** The top of an item's or a kit's card. */
import { h, type Child } from '../../core/base/element';
import { facts } from '../../core/ui/facts';

/** The name over what there is to say about it, and what can be done with it. */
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
