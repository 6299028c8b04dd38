/** What crew roles are called: how names compare, which role a name means, and how a typed one is found. */

import { compare } from '../../core/base/text';
import { ROLE_GROUPS, type Role } from './role-catalogue';

/** The group of the roles that the catalogue lacks. */
export const MY_ROLES = 'My roles';
export const MY_ROLES_ICON = '⭐';

/** The most characters that a role typed by hand keeps. */
export const MAX_ROLE = 60;

type Text = string | null | undefined;

export interface ListedRole {
  /** The name of the role's department. */
  group: string;
  role: Role;
  /** The name it was found by, as the catalogue writes it. */
  label: string;
}

export interface OwnRole {
  name: string;
  /** Stored among the person's own roles. */
  kept: boolean;
  /** Carried by someone on the crew list or hired for a booking. */
  used: boolean;
}

export interface RoleHit {
  /** The name to save. */
  label: string;
  /** The department's name, or "My roles". */
  group: string;
  /** The role's name, when `label` is another name of it. */
  same: string;
  /** The role's other names, when `label` is its own. */
  aka: readonly string[];
  /** How well it matches: 0 is best. */
  r: number;
  order: number;
}

/** Where roles are written: the database, or as much of it as matters here. */
interface RoleSources {
  myRoles: readonly { name: string }[];
  crew: readonly { role?: string }[];
  bookings: readonly { hires?: readonly { role?: string }[] }[];
}

export const tidyRole = (text: Text): string => (text ?? '').replace(/\s+/g, ' ').trim();

/**
 * The key by which role names are compared: the same for names that differ only in capitals, accents,
 * punctuation or spacing. Only the accents of European scripts go. The marks of other scripts are vowels
 * and voicing, and so part of the word: "राजा" is not "रोजी". Variation selectors only choose the look of
 * a sign before them.
 */
export function fold(text: Text): string {
  const plain = (text ?? '')
    .normalize('NFKD')
    .replace(/[\u0300-\u036f\p{Variation_Selector}]/gu, '')
    .toLowerCase()
    .normalize('NFC');
  const words = plain
    .replace(/['’]/g, '')
    .replace(/&/g, ' and ')
    .replace(/[^\p{L}\p{Mn}\p{Mc}\p{N}]+/gu, ' ')
    .trim();
  // A role written only in signs is still a role.
  return words || tidyRole(plain);
}

/** Every name by its key, in the catalogue's order: a role's own name stands before its other names. */
const INDEX: ReadonlyMap<string, ListedRole> = new Map(
  ROLE_GROUPS.flatMap(({ name: group, roles }) =>
    roles.flatMap(role =>
      [role.name, ...role.aka].map(label => [fold(label), { group, role, label }] as const),
    ),
  ),
);

export const groupNames = (): string[] => ROLE_GROUPS.map(group => group.name);

export const allRoles = (): string[] => ROLE_GROUPS.flatMap(group => group.roles.map(role => role.name));

export const findRole = (text: Text): ListedRole | null => INDEX.get(fold(text)) ?? null;

export const isListed = (text: Text): boolean => findRole(text) !== null;

/** The department of a role, "My roles" for one that the catalogue lacks, nothing for no role. */
export const groupOf = (text: Text): string => findRole(text)?.group ?? (fold(text) && MY_ROLES);

/** What finds a person by their role, besides the role as it is written with them. */
export function roleWords(text: Text): string {
  const listed = findRole(text);
  return listed ? [listed.group, listed.role.name, ...listed.role.aka].join(' ') : groupOf(text);
}

/** The person's own roles, A to Z: those they kept, and those that someone carries, where the catalogue lacks them. */
export function ownRoles({ myRoles, crew, bookings }: RoleSources): OwnRole[] {
  const own = new Map<string, OwnRole>();
  const add = (text: Text, mark: 'kept' | 'used') => {
    const name = tidyRole(text);
    const key = fold(name);
    if (!key || INDEX.has(key)) return;
    const entry = own.get(key) ?? { name, kept: false, used: false };
    entry[mark] = true;
    own.set(key, entry);
  };
  for (const { name } of myRoles) add(name, 'kept');
  for (const { role } of crew) add(role, 'used');
  for (const { hires } of bookings) if (Array.isArray(hires)) for (const { role } of hires) add(role, 'used');
  return [...own.values()].sort((a, b) => compare(a.name, b.name));
}

/** What a typed role becomes: the name it matches as that is written, or else the text itself, tidied. */
export function resolveRole(typed: Text, own: readonly OwnRole[]): string {
  const start = tidyRole(typed).slice(0, MAX_ROLE);
  // The cut may have left the first half of an emoji.
  const text = tidyRole(start.replace(/[\uD800-\uDBFF]$/, ''));
  const key = fold(text);
  return findRole(text)?.label ?? own.find(role => fold(role.name) === key)?.name ?? text;
}

/**
 * Roles by any of their names, best first. A role found by its own name is offered under another name as
 * well only where that is exactly what was typed.
 */
export function searchRoles(
  typed: Text,
  own: readonly OwnRole[],
  limit = 40,
): { hits: RoleHit[]; more: boolean } {
  const query = fold(typed);
  if (!query) return { hits: [], more: false };

  let hits = matchRoles(query, own, name => name);
  if (!hits.length) hits = matchRoles(spellOrdinals(query), own, spellOrdinals);
  return { hits: hits.slice(0, limit), more: hits.length > limit };
}

const ORDINALS: Record<string, string> = { '1st': 'first', '2nd': 'second', '3rd': 'third' };
const spellOrdinals = (key: string): string =>
  key.replace(/\b(1st|2nd|3rd)\b/g, short => ORDINALS[short] ?? short);

/** @param prepare applied to each folded name before it is compared with the query */
function matchRoles(query: string, own: readonly OwnRole[], prepare: (key: string) => string): RoleHit[] {
  const hits: RoleHit[] = [];
  const hit = (found: Omit<RoleHit, 'order'>) => hits.push({ ...found, order: hits.length });

  for (const { name } of own) {
    const r = rank(prepare(fold(name)), query);
    if (r !== null) hit({ label: name, group: MY_ROLES, same: '', aka: [], r });
  }
  let byOwnName = false;
  for (const [name, { group, role, label }] of INDEX) {
    const r = rank(prepare(name), query);
    if (label === role.name) {
      byOwnName = r !== null;
      if (r !== null) hit({ label, group, same: '', aka: role.aka, r });
    } else if (r === 0 || (r !== null && !byOwnName)) {
      hit({ label, group, same: role.name, aka: [], r });
    }
  }
  return hits.sort((a, b) => a.r - b.r || a.order - b.order);
}

/**
 * How well a folded name matches: whole, from its start, from the start of a word, or within it whatever
 * the spaces.
 */
function rank(name: string, query: string): number | null {
  if (name === query) return 0;
  if (name.startsWith(query)) return 1;
  if (name.includes(` ${query}`)) return 2;
  const letters = query.replaceAll(' ', '');
  return letters.length >= 3 && name.replaceAll(' ', '').includes(letters) ? 3 : null;
}
