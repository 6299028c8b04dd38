/** When a venue's rules were last confirmed, and whether that was too long ago. */
import { fmtDate } from '../../core/base/dates';
import { h } from '../../core/base/element';
import type { Venue } from '../../core/store/model';
import { isStale } from './rules';

export const staleNote = ({ checked }: Venue): HTMLElement | null =>
  checked
    ? h(
        'span',
        { class: isStale(checked) ? 'rules-date stale' : 'rules-date' },
        `Rules confirmed ${fmtDate(checked)}`,
        isStale(checked) && ' · worth re-checking',
      )
    : null;
