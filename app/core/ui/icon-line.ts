import { h, type Child } from '../base/element';
import './icon-line.css';

/** A line whose text wraps beside its icon, not under it. */
export const iconLine = (className: string, icon: string, ...text: Child[]): HTMLElement =>
  h('p', { class: `icon-line ${className}` }, h('span', null, `${icon} `), text);
