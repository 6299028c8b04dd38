/** Warnings shown above a call sheet, quote or invoice that isn't ready to go out. */
import { h, type Child } from '../core/base/element';
import { settingsLink } from '../core/ui/place-link';

export const noNameWarning = (document: string): Child => [
  `Your name isn’t on this ${document} yet. Add it under `,
  settingsLink('Profile'),
  '.',
];

/** Returns null if none of the warnings apply. */
export function warningBox(...warnings: Child[]): HTMLElement | null {
  const shown = warnings.filter(Boolean);
  return shown.length
    ? h(
        'div',
        { class: 'warn mild small' },
        shown.map(warning => h('p', null, warning)),
      )
    : null;
}
