/** The ways a Microsoft sign-in fails, and what the user is told. */

/** What a sign-in is for. It travels with the sign-in, so that the next start knows what to link. */
export type SignInPurpose = 'onedrive' | 'calendar';

export const SIGN_IN_AGAIN = 'Microsoft wants you to sign in again';

/** A sign-in that came back and failed. The fields let the caller undo a half-made link. */
export class MicrosoftSignInError extends Error {
  /** Undefined if this device has no record of the sign-in. */
  readonly intent: SignInPurpose | undefined;
  /** This device held no Microsoft account before. */
  readonly first: boolean;

  constructor(message: string, intent: SignInPurpose | undefined, first: boolean) {
    super(message);
    this.intent = intent;
    this.first = first;
  }
}

/** The desktop shell has opened the sign-in in the web browser. It finishes at the next start. */
export class MicrosoftHandoff extends Error {
  override name = 'NotAllowedError';
  readonly handoff = true;

  constructor() {
    super('Carry on in your web browser: sign in to Microsoft there, then come back to Zarn.');
  }
}

/** Turns Microsoft's `error` and `error_description` into a message for the user. */
export function msError(code: string | null, description: string | null): string {
  const text = description?.trim() ?? '';
  if (code === 'access_denied' || /AADSTS65004|declined/i.test(text))
    return 'Microsoft sign-in was cancelled. Tap Connect when you’re ready to try again.';
  if (/AADSTS9009[45]|admin/i.test(text))
    return 'Your work or school account needs your IT department to approve Zarn first. A personal Microsoft account works straight away.';
  // The later lines hold trace ids and timestamps.
  const firstLine = text.split(/[\r\n]/)[0]?.replace(/^AADSTS\d+:\s*/, '');
  return firstLine
    ? `Microsoft sign-in did not work: ${firstLine}`
    : 'Microsoft sign-in did not work; try Connect again';
}
