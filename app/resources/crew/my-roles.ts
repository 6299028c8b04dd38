/** Stores the custom roles that the user has typed, so that the role picker can offer them again. */

import { db, upsert } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import type { MyRole } from '../../core/store/model';
import { fold, isListed, ownRoles, tidyRole, type OwnRole } from './roles';

export const myRoles = (): OwnRole[] => ownRoles(db);

/** Stores a custom role. Returns false if it is empty, in the catalogue or already stored, or if the save fails. */
export function rememberRole(role: string): boolean {
  const name = tidyRole(role);
  const key = fold(name);
  if (!key || isListed(name) || keptAs(key).length) return false;
  // Derive the id from the name, so that the same role typed on two devices merges into one record.
  return upsert('myRoles', { id: `myrole:${key}`, name });
}

export function forgetRole(role: string): void {
  for (const { id } of keptAs(fold(role))) remove('myRoles', id);
}

/** Finds stored roles by name and not by id, because older data may derive its ids differently. */
const keptAs = (key: string): MyRole[] => db.myRoles.filter(({ name }) => fold(name) === key);
