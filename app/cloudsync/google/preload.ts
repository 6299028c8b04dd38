import { signIn } from '../registrations';
import { loadGIS } from './library';

/** Fetches Google's sign-in library ahead of a tap, because browsers block a pop-up that opens after a slow fetch. */
export function preloadSignIn(): void {
  // A failure is reported by the sign-in itself, which tries to load the library again.
  if (signIn.available('google')) loadGIS().catch(() => {});
}
