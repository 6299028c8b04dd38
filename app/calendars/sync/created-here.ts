/**
 * Remembers the ids of the events that this device created most recently. When two devices create the same event at
 * once, the event map keeps only one id. This list tells the other event, which is deleted, from a copy that the user
 * made.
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
