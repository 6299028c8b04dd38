import { h, type Child } from '../../core/base/element';
import { initials } from '../../core/base/initials';
import { facts } from '../../core/ui/facts';
import './person-head.css';

/** Renders a badge with a person's initials, their name, and a line of details under it. */
export const personHead = (name: string, ...details: Child[]): HTMLElement =>
  h(
    'div',
    { class: 'person' },
    h('span', { class: 'initials', 'aria-hidden': true }, initials(name)),
    h('div', null, h('b', null, name), h('p', { class: 'muted small' }, facts(...details))),
  );
