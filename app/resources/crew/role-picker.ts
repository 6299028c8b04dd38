/** The role picker. The user can browse by department, search by any name of a role, or type a custom role. */
import { h } from '../../core/base/element';
import { joinWithDots } from '../../core/base/text';
import { button } from '../../core/ui/components';
import { announce, toast } from '../../core/ui/messages';
import { focusable, sheet } from '../../core/ui/sheet';
import { myRoles } from './my-roles';
import { roleOption, type RoleChoice } from './role-choice';
import { roleGroups } from './role-groups';
import { searchBox } from '../../core/ui/search-box';
import './role-picker.css';
import { findRole, fold, MAX_ROLE, resolveRole, searchRoles, type RoleHit } from './roles';

/** Re-exported for the form that opened the picker, which stores a custom role when it is saved. */
export { rememberRole } from './my-roles';

interface PickRole {
  current: string;
  /** Called with the chosen role, or an empty string if it was cleared. It isn't called if the picker is dismissed. */
  onPick: (role: string) => void;
}

export function pickRole({ current, onPick }: PickRole): void {
  // Ignore a second tap made while this module was loading.
  if (document.querySelector('.role-menu')) return;
  const now = current.trim();
  const choice: RoleChoice = {
    now,
    listed: findRole(now),
    choose(role) {
      close();
      onPick(role);
    },
  };
  const groups = roleGroups(choice);
  const hint = h(
    'p',
    { class: 'hint' },
    'Prefer another name, such as DP or Sound Mixer? Search for it and pick it.',
  );
  const { box, results, stop } = roleSearch(choice, searching => {
    groups.hidden = hint.hidden = searching;
    const body = menu.closest('.sheet-body');
    if (body) body.scrollTop = 0;
  });
  const menu: HTMLElement = h(
    'div',
    { class: 'role-menu', onkeydown: event => moveByKey(event, menu, box) },
    h(
      'div',
      { class: 'role-head' },
      box,
      now &&
        h(
          'div',
          { class: 'role-now' },
          h('p', null, 'Chosen: ', h('b', null, now)),
          button('Clear the role', () => choice.choose(''), 'small'),
        ),
    ),
    hint,
    groups,
    results,
    typedRole(choice),
  );

  const { close } = sheet('Choose a role', menu, { onClose: stop });
  // Focus the list and not the search input, because a phone's keyboard would cover the list.
  (groups.querySelector<HTMLElement>('[aria-current]') ?? groups.querySelector('summary'))?.focus();
}

function useTyped({ choose }: RoleChoice, typed: string): boolean {
  const role = resolveRole(typed, myRoles());
  if (role) choose(role);
  return !!role;
}

// ---- Search ----

/** The delay in ms before the result count is announced, so that screen readers stay quiet during typing. */
const SPOKEN_AFTER = 500;

interface RoleSearch {
  box: HTMLInputElement;
  results: HTMLElement;
  stop: () => void;
}

function roleSearch(choice: RoleChoice, onSearch: (searching: boolean) => void): RoleSearch {
  const results = h('div', { class: 'role-results', hidden: true });
  const box = searchBox('Search roles', draw, {
    onEnter() {
      const first = results.querySelector<HTMLElement>('.role-option');
      if (first) first.click();
      else useTyped(choice, box.value);
    },
  });

  let speaking = 0;
  const stop = (): void => clearTimeout(speaking);
  function draw(): void {
    stop();
    const typed = box.value.trim();
    const searching = !!fold(typed);
    results.hidden = !searching;
    results.replaceChildren();
    onSearch(searching);
    if (!searching) return;

    const { hits, more } = searchRoles(typed, myRoles());
    for (const hit of hits)
      results.append(roleOption(choice, hit.label, aboutHit(hit), fold(hit.label) === fold(choice.now)));
    if (more) results.append(h('p', { class: 'hint' }, 'More roles match: keep typing to narrow them down.'));
    if (!hits.length)
      results.append(
        h('p', null, `No role like “${typed}” in the list.`),
        button(`Use “${resolveRole(typed, myRoles())}” as the role`, () => useTyped(choice, typed)),
      );
    speaking = window.setTimeout(() => announce(found(hits.length, more)), SPOKEN_AFTER);
  }
  return { box, results, stop };
}

const aboutHit = ({ same, group, aka }: RoleHit): string =>
  same ? `Same as ${same} · ${group}` : joinWithDots(group, aka.join(', '));

function found(hits: number, more: boolean): string {
  if (!hits) return 'No role found';
  return `${hits}${more ? ' or more' : ''} role${hits === 1 ? '' : 's'} found`;
}

// ---- Custom role ----

function typedRole(choice: RoleChoice): HTMLElement {
  const use = (): void => {
    if (useTyped(choice, box.value)) return;
    toast('Type the role first');
    box.focus();
  };
  const box = h('input', {
    id: 'typed-role',
    maxLength: MAX_ROLE,
    placeholder: 'e.g. Jib assistant',
    autocomplete: 'off',
    autocapitalize: 'words',
    enterKeyHint: 'done',
    onkeydown(event) {
      if (event.key !== 'Enter' || event.isComposing) return;
      event.preventDefault();
      use();
    },
  });
  return h(
    'div',
    { class: 'field' },
    h('label', { class: 'field-label', for: box.id }, 'Not in the list? Type another role'),
    h('div', { class: 'role-typed' }, box, button('Use this role', use)),
    h('p', { class: 'hint' }, 'It is kept under My roles for next time, once the form is saved.'),
  );
}

// ---- Keyboard ----

/** Up and Down move focus between the controls. Typing a character outside an input starts a search. */
function moveByKey(event: KeyboardEvent, menu: HTMLElement, search: HTMLInputElement): void {
  const { key, target } = event;
  if (event.isComposing || event.defaultPrevented) return;
  if (key === 'ArrowUp' || key === 'ArrowDown') {
    const controls = focusable(menu);
    const at = controls.indexOf(target as HTMLElement);
    if (at < 0) return;
    event.preventDefault();
    controls[at + (key === 'ArrowDown' ? 1 : -1)]?.focus();
    return;
  }
  const printable = /^\S$/u.test(key) && !event.ctrlKey && !event.metaKey && !event.altKey;
  // Moving focus during keydown makes the browser insert the character into the search input.
  if (printable && !(target instanceof HTMLInputElement)) search.focus();
}
