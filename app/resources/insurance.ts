/*
 * Defines an Insurance section whose page shows only its heading and lists no policies.
 */
import { h } from '../core/base/element';
import type { Section } from '../core/ui/section';

export const insurance: Section = {
  id: 'insurance',
  label: 'Insurance',
  icon: '🛡️',
  render: card => card.append(h('div', { class: 'page-head' }, h('h1', null, 'Insurance'))),
};
