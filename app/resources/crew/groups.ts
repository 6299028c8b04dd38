/** Filtering and sorting for the crew list. */
import { compare } from '../../core/base/text';
import type { CrewPerson } from '../../core/store/model';
import { fold, groupNames, groupOf, MY_ROLES } from './roles';

const NO_ROLE = 'No role';

export interface CrewFilter {
  /** The selected group: a department, "My roles" or "No role". An empty string shows everyone. */
  role: string;
  /** The `fold` key of one role in that group. An empty string shows the whole group. */
  only: string;
}

const ORDER = new Map([...groupNames(), MY_ROLES, NO_ROLE].map((name, place) => [name, place]));

export const roleOf = ({ role }: CrewPerson): string => (role ?? '').trim();

/** Returns a comparison key, so that "gaffer" and "Gaffer" count as one role. */
const roleKey = (person: CrewPerson): string => fold(roleOf(person));

const bucket = (person: CrewPerson): string => groupOf(roleOf(person)) || NO_ROLE;

/** Returns the groups that have at least one crew member, in catalogue order. */
export function groupsIn(crew: readonly CrewPerson[]): string[] {
  const held = new Set(crew.map(bucket));
  return [...ORDER.keys()].filter(name => held.has(name));
}

/** Returns the distinct roles in a group as pairs of key and display name, sorted by name. */
export function rolesIn(crew: readonly CrewPerson[], group: string): [key: string, role: string][] {
  if (group === NO_ROLE) return [];
  const people = crew.filter(person => bucket(person) === group);
  return [...new Map(people.map(person => [roleKey(person), roleOf(person)]))].sort(([, a], [, b]) =>
    compare(a, b),
  );
}

/** Resets the parts of a filter that no longer match any crew member. */
export function validFilter(crew: readonly CrewPerson[], { role, only }: CrewFilter): CrewFilter {
  if (!groupsIn(crew).includes(role)) return { role: '', only: '' };
  return { role, only: rolesIn(crew, role).some(([key]) => key === only) ? only : '' };
}

/** Returns the crew members who match the filter, sorted by department, role and name. */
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
