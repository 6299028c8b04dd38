/** One selectable role in the role picker, used by both the groups and the search results. */
import { h } from '../../core/base/element';
import type { ListedRole } from './roles';

/** The state shared by the parts of the role picker. */
export interface RoleChoice {
  /** The current role, trimmed. */
  now: string;
  /** The catalogue entry of the current role, or null if it isn't listed. */
  listed: ListedRole | null;
  /** Closes the picker and reports the role. An empty string clears it. */
  choose: (role: string) => void;
}

export const roleOption = (
  { choose }: RoleChoice,
  label: string,
  about: string,
  chosen: boolean,
): HTMLElement =>
  h(
    'button',
    {
      type: 'button',
      class: 'role-option',
      'aria-current': chosen && 'true',
      onclick: () => choose(label),
    },
    h('span', null, h('span', null, label), about && h('small', { class: 'muted' }, about)),
    chosen && h('span', { 'aria-hidden': true }, '✓'),
  );
