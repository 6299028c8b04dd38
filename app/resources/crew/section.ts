/** The Crew section: the user's trusted freelancers, grouped by role, with contact links. */
import { fmtShort, todayISO } from '../../core/base/dates';
import { h, type Child } from '../../core/base/element';
import { mailUrl, OUTSIDE_LINK, safeUrl, smsUrl, telUrl } from '../../core/base/links';
import { rateText } from '../../core/base/rates';
import { db } from '../../core/store/database';
import type { CrewPerson } from '../../core/store/model';
import { crewUse, currency, endOf } from '../../core/store/queries';
import { iconButton, nameFor } from '../../core/ui/components';
import { sidewaysRow } from '../../core/ui/control-rows';
import { commaList } from '../../core/ui/facts';
import { actionButtons } from '../../core/ui/secondary-action';
import type { Section } from '../../core/ui/section';
import { cardList, keptCards } from '../cards';
import { kindChips, listHead, nothingYet } from '../list-page';
import { crewActions } from '../slots';
import { editCrew } from './form';
import { crewShown, groupsIn, validFilter, roleOf, rolesIn, type CrewFilter } from './groups';
import './crew.css';
import { search, shown } from './navigation';
import { personHead } from './person-head';
import { roleWords } from './roles';

/**
 * Appends the heading, the tools row and the cards to a page that the caller has emptied. With no
 * crew, it stops after an invitation to add someone, so the search and chips are never drawn for
 * an empty list.
 */
function render(page: HTMLElement): void {
  const { crew } = db;
  page.append(listHead('Trusted crew', editCrew));
  const actions = actionButtons(crewActions.entries());
  if (actions.length) page.append(sidewaysRow('tools-row subactions', 'Crew tools', actions));
  if (!crew.length) {
    page.append(
      nothingYet(
        'Add the freelancers you trust — sound, AC, gaffer, editor — with a link to their work.',
        'Add crew member',
        editCrew,
      ),
    );
    return;
  }
  const today = todayISO();
  // Looked up once per render and shared by all cards, so that bookings aren't gathered again for
  // each person.
  const use = crewUse();
  // Ended shoots are removed before the list is cut to two, or they would use up the places of
  // coming ones. A shoot that ends today still counts. Nothing is sorted here, so the labels
  // follow the order that `crewUse` supplies.
  const cards = personCards(crew, ({ id }) =>
    (use.get(id) ?? [])
      .filter(booking => endOf(booking) >= today)
      .slice(0, 2)
      .map(({ date, title }) => (title ? `${fmtShort(date)} (${title})` : fmtShort(date))),
  );
  const list = cardList(cards);
  page.append(
    ...search.draw(crew.length, redraw => {
      // The stored filter outlives a redraw, while the crew may have changed since. It is checked
      // against the current crew before the list and the chips read it.
      shown.filter = validFilter(crew, shown.filter);
      // The chips narrow the crew first and the typed text second. `roleWords` adds the department
      // and the role's other names, so "camera" finds someone saved as DOP.
      const people = crewShown(crew, shown.filter).filter(({ name, role, notes }) =>
        search.matches(name, role, notes, roleWords(role)),
      );
      // The chips are built from the whole crew and not from `people`, so they don't disappear
      // while a search narrows the list.
      return [filterChips(crew, redraw), list(people)];
    }),
  );
}

function filterChips(crew: readonly CrewPerson[], redraw: () => void): Child[] {
  const { role, only } = shown.filter;
  // The filter must be stored before `redraw`, because the drawing callback reads it from `shown`.
  const pick = (next: CrewFilter): void => {
    shown.filter = next;
    redraw();
  };
  const groups = groupsIn(crew);
  const roles = rolesIn(crew, role);
  // A row with a single choice would filter nothing, so it is left out. Picking a group also
  // clears `only`, which refers to a role within the previous group.
  return [
    groups.length > 1 &&
      kindChips(
        'Show one kind of role',
        'All',
        groups.map(name => [name, name]),
        role,
        name => pick({ role: name, only: '' }),
      ),
    roles.length > 1 &&
      kindChips(`Show one role in ${role}`, 'Whole group', roles, only, key => pick({ role, only: key })),
  ];
}

/** @param booked The labels of this person's next shoots. */
function personCard(person: CrewPerson, booked: string[]): HTMLElement {
  // Records may lack a name, and the default keeps "undefined" out of the button labels.
  const { id, name = '', phone, email, notes } = person;
  const link = safeUrl(person.link);
  // The visible words are the same on every card, so the accessible label adds the person's name
  // to tell the links apart.
  const way = (words: string, href: string, outside = {}): HTMLElement =>
    h('a', { class: 'btn ghost small', href, ...outside, 'aria-label': nameFor(words, name) }, words);
  // The row of links, the bookings and the notes are each left out when there is nothing to show,
  // so a person with only a name gets just the card's head.
  return h(
    'li',
    { class: 'card crew-card', 'data-id': id },
    h(
      'div',
      { class: 'card-head' },
      personHead(name, roleOf(person), rateText(person, currency())),
      iconButton('✎', `Edit ${name}`, () => editCrew(person), {
        // The set-up walkthrough looks for the "icon-btn" class, and expects this to be the card's first small button.
        class: 'btn ghost small icon icon-btn',
        'data-fk': `edit:${id}`,
      }),
    ),
    (link || phone || email) &&
      h(
        'div',
        { class: 'actions quiet' },
        link && way('▶ View work', link, OUTSIDE_LINK),
        phone && way('📞 Call', telUrl(phone)),
        phone && way('💬 Text', smsUrl(phone)),
        email && way('✉ Email', mailUrl(email)),
      ),
    booked.length > 0 && h('p', { class: 'small booked' }, 'Booked: ', commaList(booked)),
    notes && h('p', { class: 'muted as-typed' }, notes),
  );
}

/**
 * Created once for the module and not in `render`, so it is the same function on every draw. The
 * second argument of `personCard` comes from the callback that `render` passes.
 */
const personCards = keptCards(personCard, editCrew);

export const crew: Section = { id: 'crew', label: 'Crew', icon: '👥', render };
