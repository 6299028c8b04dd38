/** One role to choose, wherever the menu of roles lists it. */
import { h } from '../../core/base/element';
import type { ListedRole } from './roles';

/** What the parts of the menu share. */
export interface RoleChoice {
  /** The role chosen before, trimmed. */
  now: string;
  /** The same as the catalogue has it, if it does. */
  listed: ListedRole | null;
  /** Closes the menu with a role, or with empty text for none. */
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
