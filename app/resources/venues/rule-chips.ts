/** A venue's rules at a glance, wherever the venue is shown. */
import { h } from '../../core/base/element';
import type { Permission, Status, Venue } from '../../core/store/model';
import { pill } from '../../core/ui/blocks';
import { PERM_LABEL, rulesOf } from './rules';
import './rule-chips.css';

export const PERM_ICON: Record<Permission, string> = { allowed: '✓', ask: '?', no: '✕' };

/** The booking status whose colour says the same. */
const AS: Record<Permission, Status> = { allowed: 'Confirmed', ask: 'Enquiry', no: 'Cancelled' };

/** Nothing for a venue without rules. */
export function chips(venue: Venue): HTMLElement | null {
  const rules = rulesOf(venue);
  if (!rules.length) return null;
  return h(
    'span',
    { class: 'perm-chips' },
    rules.map(({ label, level }) => {
      const chip = pill(`${PERM_ICON[level]} ${label}`, AS[level]);
      chip.title = PERM_LABEL[level];
      chip.append(h('span', { class: 'sr-only' }, `: ${PERM_LABEL[level]}`));
      return chip;
    }),
  );
}
