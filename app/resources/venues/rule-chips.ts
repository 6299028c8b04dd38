/** Compact displays of a venue's equipment rules and of the date they were last confirmed. */
import { fmtDate } from '../../core/base/dates';
import { h } from '../../core/base/element';
import type { Permission, Venue } from '../../core/store/model';
import { pill, type Tone } from '../../core/ui/components';
import { isStale, PERM_LABEL, rulesOf } from './rules';
import './rule-chips.css';

const PERM_ICON: Record<Permission, string> = { allowed: '✓', ask: '?', no: '✕' };

const TONE: Record<Permission, Tone> = { allowed: 'ok', ask: 'pending', no: 'danger' };

/** Renders one chip for each rule, or returns null if the venue has no rules. */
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

/** Renders the date when the rules were last confirmed, or returns null if there is none. */
export const staleNote = ({ checked }: Venue): HTMLElement | null =>
  checked
    ? h(
        'span',
        { class: isStale(checked) ? 'rules-date stale' : 'rules-date' },
        `Rules confirmed ${fmtDate(checked)}`,
        isStale(checked) && ' · worth re-checking',
      )
    : null;
