/** The person's own roles as they are stored: typed once, offered from then on. */

import { db, upsert } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import type { MyRole } from '../../core/store/model';
import { fold, isListed, ownRoles, tidyRole, type OwnRole } from './roles';

export const myRoles = (): OwnRole[] => ownRoles(db);

/** Keeps a typed role. False when there is nothing to keep: no role, a listed one, or one kept already. */
export function rememberRole(role: string): boolean {
  const name = tidyRole(role);
  const key = fold(name);
  if (!key || isListed(name) || keptAs(key).length) return false;
  // The id comes from the name, so that one role typed on two devices is one record.
  return upsert('myRoles', { id: `myrole:${key}`, name });
}

export function forgetRole(role: string): void {
  for (const { id } of keptAs(fold(role))) remove('myRoles', id);
}

/** Found by name: an older copy can hold a role under an id that is made differently now. */
const keptAs = (key: string): MyRole[] => db.myRoles.filter(({ name }) => fold(name) === key);
