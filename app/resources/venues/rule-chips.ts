/** A venue's rules at a glance, wherever the venue is shown, and whether they may have changed since. */
import { fmtDate } from '../../core/base/dates';
import { h } from '../../core/base/element';
import type { Permission, Venue } from '../../core/store/model';
import { pill, type Tone } from '../../core/ui/blocks';
import { isStale, PERM_LABEL, rulesOf } from './rules';
import './rule-chips.css';

const PERM_ICON: Record<Permission, string> = { allowed: '✓', ask: '?', no: '✕' };

const TONE: Record<Permission, Tone> = { allowed: 'ok', ask: 'pending', no: 'danger' };

/** Nothing for a venue without rules. */
export function chips(venue: Venue): HTMLElement | null {
  const rules = rulesOf(venue);
  if (!rules.length) return null;
  return h(
    'span',
    { class: 'perm-chips' },
    rules.map(({ label, level }) => {
      const chip = pill(`${PERM_ICON[level]} ${label}`, TONE[level]);
      chip.title = PERM_LABEL[level];
      chip.append(h('span', { class: 'sr-only' }, `: ${PERM_LABEL[level]}`));
      return chip;
    }),
  );
}

/** When the rules were last confirmed, where that is known. */
export const staleNote = ({ checked }: Venue): HTMLElement | null =>
  checked
    ? h(
        'span',
        { class: isStale(checked) ? 'rules-date stale' : 'rules-date' },
        `Rules confirmed ${fmtDate(checked)}`,
        isStale(checked) && ' · worth re-checking',
      )
    : null;
