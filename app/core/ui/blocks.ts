/** Small ready-made blocks. */
import { h, type Child } from '../base/element';

/** The button that goes back up a level. */
export const backBtn = (label: string, onclick: () => void): HTMLButtonElement =>
  h(
    'button',
    { type: 'button', class: 'btn ghost small back-btn', onclick },
    h('span', { class: 'back-arrow' }, '‹'),
    ` ${label}`,
  );

/** What an empty list says, with the way to add to it. */
export const empty = (message: string, action?: Child): HTMLElement =>
  h('div', { class: 'empty' }, h('p', null, message), action);
