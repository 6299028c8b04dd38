/**
 * The ids of the events that this device created last. If the map holds another id for such an event's key, a second
 * device won a race to create it. Nothing else tells the leftover from a copy that the user made.
 */
import { wasErased } from '../../core/store/database';
import { lsJson, lsSet } from '../../core/store/device';

const KEY = 'huvo-cal-created';
const MAX_IDS = 50;

export function createdHere(): unknown[] {
  const stored = lsJson(KEY);
  return Array.isArray(stored) ? stored : [];
}

export function rememberCreated(id: string): void {
  if (!wasErased()) lsSet(KEY, JSON.stringify([...createdHere(), id].slice(-MAX_IDS)));
}
