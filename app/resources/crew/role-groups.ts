/** The role picker's accordion: the user's custom roles, then one group per department. Only one is open at a time. */
import { h, type Child } from '../../core/base/element';
import { removeIcon } from '../../core/ui/remove-icon';
import { announce } from '../../core/ui/messages';
import { guardDoubleTap } from '../../core/ui/tap-guard';
import { forgetRole, myRoles } from './my-roles';
import { ROLE_GROUPS } from './role-catalogue';
import { roleOption, type RoleChoice } from './role-choice';
import { fold, MY_ROLES, MY_ROLES_ICON, type OwnRole } from './roles';

/**
 * Builds the accordion inside one lasting `holder`. `draw` fills it at the start and again after a
 * role is forgotten, so the returned element stays valid.
 */
export function roleGroups(choice: RoleChoice): HTMLElement {
  const { now, listed } = choice;
  // A group that opens puts a role where another group was.
  const holder = guardDoubleTap(h('div', { class: 'role-groups' }));

  // A custom role is marked as current only if the current role isn't in the catalogue. Both names
  // are folded, so "jib ASSISTANT" marks "Jib assistant". A role that is in use or isn't stored
  // gets no remove button.
  const ownRow = ({ name, kept, used }: OwnRole): HTMLElement =>
    h(
      'div',
      { class: 'role-row' },
      roleOption(choice, name, used ? 'In use' : '', !listed && fold(name) === fold(now)),
      kept &&
        !used &&
        removeIcon(`Forget ${name}`, () => forget(name), { list: 'roles' }, { title: 'Forget this role' }),
    );

  function draw(open: string): void {
    const own = myRoles();
    const all = ROLE_GROUPS.map(({ name, icon, roles }) =>
      group(
        name,
        icon,
        roles.map(role => role.name),
        roles.map(role => roleOption(choice, role.name, role.aka.join(', '), listed?.role === role)),
      ),
    );
    if (own.length)
      all.unshift(
        group(
          MY_ROLES,
          MY_ROLES_ICON,
          own.map(({ name }) => name),
          own.map(ownRow),
        ),
      );
    // Closing the other groups fires their `toggle` events too. The early return ignores those;
    // without it, a closing group would open itself again and close the new one.
    for (const one of all) {
      one.open = one.dataset.group === open;
      one.addEventListener('toggle', () => {
        if (!one.open) return;
        for (const other of all) other.open = other === one;
        // Collapsing a group above this one can push it out of view.
        one.scrollIntoView({ block: 'nearest' });
      });
    }
    holder.replaceChildren(...all);
  }

  // The role must be removed before `draw`, which reads the stored roles again. Redrawing discards
  // the pressed button, so focus moves to the first group's heading: "My roles", or the first
  // department if no custom role is left.
  function forget(role: string): void {
    forgetRole(role);
    draw(MY_ROLES);
    announce(`${role} forgotten`);
    holder.querySelector('summary')?.focus();
  }

  // An empty role opens no group. A listed role opens its department, and any other opens "My
  // roles".
  draw(now && (listed?.group ?? MY_ROLES));
  return holder;
}

/**
 * `draw` finds a group by its `data-group`. The heading previews up to three roles: five would
 * show three names, "…" and a count of 5.
 */
const group = (name: string, icon: string, roles: string[], rows: Child): HTMLDetailsElement =>
  h(
    'details',
    { class: 'twirl', 'data-group': name },
    h(
      'summary',
      null,
      h('span', { 'aria-hidden': true }, icon),
      h(
        'span',
        { class: 'fold-words' },
        h('b', null, name),
        h('small', { class: 'muted' }, roles.slice(0, 3).join(', '), roles.length > 3 && '…'),
      ),
      h(
        'span',
        { class: 'pill' },
        roles.length,
        h('span', { class: 'sr-only' }, roles.length === 1 ? ' role' : ' roles'),
      ),
    ),
    rows,
  );
