/** Whether the app is locked. The screens and the sealing listen to the changes. */
import { signal } from '../core/base/signal';
import { locking } from '../core/ui/cover';

/** The lock screen is up, or will be as soon as the page is visible. */
let locked = false;
let byPin = false;

/** Fires after every unlock. */
export const unlocking = signal();

export const isLocked = (): boolean => locked;

/** Whether the last unlock was by PIN, not by biometric. */
export const knowsPin = (): boolean => byPin;

export function setLocked(): void {
  if (locked) return;
  locked = true;
  locking.emit();
}

export function setUnlocked(withPin: boolean): void {
  locked = false;
  byPin = withPin;
  unlocking.emit();
}
