/** The messages that all sign-ins share. */
import { abortError } from '../adapter';

/** The desktop shell is not on its usual port, or refused to open the sign-in page. */
export const AWAY =
  'Zarn can’t open the sign-in page because another program on this computer is using the connection Zarn needs. ' +
  'Restart the computer, open Zarn first, and try again. Until then, More ways to keep a copy still work.';

/** The user closed the phone's sign-in window. */
export const CLOSED =
  'The sign-in was closed before it finished. Tap Connect when you are ready to try again.';

/** The returned `state` is not the stored one. */
export const STALE = (service: string): string =>
  `That ${service} sign-in was out of date, perhaps because Connect was tapped twice. ` +
  'Tap Connect once more and finish only the newest sign-in page.';

export const NOT_SAVED =
  'The sign-in could not be saved, because this device’s storage is full or blocked. ' +
  'Free up some space and tap Connect again.';

/** The service has no registration, built in or the developer's own. */
export const notOn = (service: string): Error =>
  new Error(
    `${service} sign-in isn't ready in Zarn yet. Until it is, use More ways to keep a copy, or save a backup file.`,
  );

/** The desktop shell dropped this sign-in for a newer one. */
export const replaced = (): Error => abortError('A newer sign-in took over');
