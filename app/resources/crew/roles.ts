/** Comparing, looking up and searching crew role names. */

import { compare } from '../../core/base/text';
import { ROLE_GROUPS, type Role } from './role-catalogue';

/** The group for custom roles, which are those not in the catalogue. */
export const MY_ROLES = 'My roles';
export const MY_ROLES_ICON = '⭐';

/** The maximum length of a custom role. */
export const MAX_ROLE = 60;

type Text = string | null | undefined;

export interface ListedRole {
  /** The name of the role's department. */
  group: string;
  role: Role;
  /** The name or alias that matched, in the catalogue's spelling. */
  label: string;
}

export interface OwnRole {
  name: string;
  /** True if the role is stored in `myRoles`. */
  kept: boolean;
  /** True if a crew member or a booking's hire has this role. */
  used: boolean;
}

export interface RoleHit {
  /** The name to save. */
  label: string;
  /** The department's name, or "My roles". */
  group: string;
  /** The role's main name if `label` is an alias, and otherwise empty. */
  same: string;
  /** The role's aliases if `label` is its main name, and otherwise empty. */
  aka: readonly string[];
  /** The rank of the match, where 0 is best. */
  r: number;
  order: number;
}

/** The parts of the database that contain role names. */
interface RoleSources {
  myRoles: readonly { name: string }[];
  crew: readonly { role?: string }[];
  bookings: readonly { hires?: readonly { role?: string }[] }[];
}

export const tidyRole = (text: Text): string => (text ?? '').replace(/\s+/g, ' ').trim();

/**
 * Returns the key for comparing role names, which ignores case, accents, punctuation and spacing. Only European accents
 * are removed: in other scripts, combining marks are vowels or voicing, so "राजा" must differ from "रोजी". Variation
 * selectors are removed because they only change how a symbol looks.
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
  // A role that consists only of symbols still needs a non-empty key.
  return words || tidyRole(plain);
}

/** Every name and alias by its `fold` key, in catalogue order. A role's main name comes before its aliases. */
const INDEX: ReadonlyMap<string, ListedRole> = new Map(
  ROLE_GROUPS.flatMap(({ name: group, roles }) =>
    roles.flatMap(role =>
      [role.name, ...role.aka].map(label => [fold(label), { group, role, label }] as const),
    ),
  ),
);

export const groupNames = (): string[] => ROLE_GROUPS.map(group => group.name);

export const findRole = (text: Text): ListedRole | null => INDEX.get(fold(text)) ?? null;

export const isListed = (text: Text): boolean => findRole(text) !== null;

/** Returns a role's department, "My roles" for a custom role, or an empty string if there is no role. */
export const groupOf = (text: Text): string => findRole(text)?.group ?? (fold(text) && MY_ROLES);

/** Returns extra search terms for a crew member with this role: its department, main name and aliases. */
export function roleWords(text: Text): string {
  const listed = findRole(text);
  return listed ? [listed.group, listed.role.name, ...listed.role.aka].join(' ') : groupOf(text);
}

/** Returns the user's custom roles in alphabetical order, whether they are stored in `myRoles` or only in use. */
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

/** Returns the known spelling of a typed role if there is one, and otherwise the typed text, trimmed and shortened. */
export function resolveRole(typed: Text, own: readonly OwnRole[]): string {
  const start = tidyRole(typed).slice(0, MAX_ROLE);
  // Truncating may have left half of a surrogate pair.
  const text = tidyRole(start.replace(/[\uD800-\uDBFF]$/, ''));
  const key = fold(text);
  return findRole(text)?.label ?? own.find(role => fold(role.name) === key)?.name ?? text;
}

/**
 * Searches roles by name and alias, best match first. If a role's main name matches, an alias is listed as well only if
 * it matches exactly.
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
 * Ranks a folded name against the query: 0 for an exact match, 1 for a prefix, 2 for the start of a word, 3 for a
 * substring when spaces are ignored, and null for no match.
 */
function rank(name: string, query: string): number | null {
  if (name === query) return 0;
  if (name.startsWith(query)) return 1;
  if (name.includes(` ${query}`)) return 2;
  const letters = query.replaceAll(' ', '');
  return letters.length >= 3 && name.replaceAll(' ', '').includes(letters) ? 3 : null;
}
