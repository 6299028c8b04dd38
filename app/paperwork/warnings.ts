/** Warnings shown above a call sheet, quote or invoice that isn't ready to go out. */
import { h, type Child } from '../core/base/element';
import { openSettingsSection } from '../core/ui/settings-section';

const PLACES = {
  Profile: 'Settings → General → Profile',
  'Quotes & invoices': 'Settings → Work & billing → Quotes & invoices',
};

/** Names a place in Settings within a sentence, and opens it. */
export const settingsLink = (title: keyof typeof PLACES): HTMLElement =>
  h(
    'a',
    {
      href: '#',
      onclick: event => {
        event.preventDefault();
        void openSettingsSection(title);
      },
    },
    PLACES[title],
  );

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
