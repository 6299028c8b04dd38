/** Whom the crew list shows, by kind of role, and in which order. */
import { compare } from '../../core/base/text';
import type { CrewPerson } from '../../core/store/model';
import { fold, groupNames, groupOf, MY_ROLES } from './roles';

const NO_ROLE = 'No role';

export interface CrewFilter {
  /** The group shown: a department, "My roles" or "No role". Empty for everyone. */
  role: string;
  /** One role in it, folded. Empty for the whole group. */
  only: string;
}

const ORDER = new Map([...groupNames(), MY_ROLES, NO_ROLE].map((name, place) => [name, place]));

export const roleOf = ({ role }: CrewPerson): string => (role ?? '').trim();

/** What makes "gaffer" and "Gaffer" one role. */
const roleKey = (person: CrewPerson): string => fold(roleOf(person));

const bucket = (person: CrewPerson): string => groupOf(roleOf(person)) || NO_ROLE;

/** The groups that hold someone. */
export function groupsIn(crew: readonly CrewPerson[]): string[] {
  const held = new Set(crew.map(bucket));
  return [...ORDER.keys()].filter(name => held.has(name));
}

/** The roles that the people of a group have, by their keys, as they are written. */
export function rolesIn(crew: readonly CrewPerson[], group: string): [key: string, role: string][] {
  if (group === NO_ROLE) return [];
  const people = crew.filter(person => bucket(person) === group);
  return [...new Map(people.map(person => [roleKey(person), roleOf(person)]))].sort(([, a], [, b]) =>
    compare(a, b),
  );
}

/** The filter without what nobody has any more. */
export function heldFilter(crew: readonly CrewPerson[], { role, only }: CrewFilter): CrewFilter {
  if (!groupsIn(crew).includes(role)) return { role: '', only: '' };
  return { role, only: rolesIn(crew, role).some(([key]) => key === only) ? only : '' };
}

/** Department by department, then by role and by name. */
export const crewShown = (crew: readonly CrewPerson[], { role, only }: CrewFilter): CrewPerson[] =>
  crew
    .filter(person => (!role || bucket(person) === role) && (!only || roleKey(person) === only))
    .map(person => ({ person, place: ORDER.get(bucket(person)) ?? 0 }))
    .sort(
      (a, b) =>
        a.place - b.place ||
        compare(roleOf(a.person), roleOf(b.person)) ||
        compare(a.person.name ?? '', b.person.name ?? ''),
    )
    .map(({ person }) => person);
