/** The account line: who is signed in to the linked storage, as "Name · address". */
import { lsGet, lsSet } from '../core/store/device';

export const who = (): string => lsGet('huvo-cloud-who') ?? '';

/** An empty text removes the line. */
export function setWho(line: string): void {
  lsSet('huvo-cloud-who', line || null);
}
