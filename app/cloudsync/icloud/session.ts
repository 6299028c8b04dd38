/**
 * CloudKit's web session token. Each token is valid for one request, and the response carries the next one, so losing
 * a single response's token signs the user out.
 *
 * The stored token can be missing for a moment while another window seals the app. This module then carries on with
 * the token in memory, and stores the newest one when the stored token is back.
 */
import { LINKED_PROVIDER } from '../../core/keys';
import { lsGet, lsSet } from '../../core/store/device';

/** The session that one request was sent with. */
interface SessionUse {
  sent: string | null;
  epoch: number;
}

const CK_SESSION = 'huvo-icloud-session';

/** The newest session that this page stored or read. */
let ckLast: string | null = null;
/** While no session is stored: the one that was stored last, and the one that has replaced it since. */
let ckHeld: { used: string; next: string } | null = null;
/** Counts sign-ins and sign-outs, so that a response from before one of them is ignored. */
let ckEpoch = 0;

export const hasSession = (): boolean => !!lsGet(CK_SESSION);

/** Returns false if the session could not be stored. */
export function startSession(session: string): boolean {
  ckEpoch++;
  ckHeld = null;
  return ckSave(session);
}

export function endSession(): void {
  ckEpoch++;
  ckHeld = ckLast = null;
  lsSet(CK_SESSION, null);
}

/** Chooses the session for the next request. */
export function useSession(): SessionUse {
  const stored = lsGet(CK_SESSION);
  if (stored) {
    ckLast = stored;
    if (ckHeld?.used === stored) ckSave(ckHeld.next);
    ckHeld = null;
  } else if (ckLast) {
    ckHeld ??= { used: ckLast, next: ckLast };
  }
  return { sent: ckHeld?.next ?? ckLast, epoch: ckEpoch };
}

/** Keeps the session from a response, unless another window has stored a different one in the meantime. */
export function rotateSession({ sent, epoch }: SessionUse, next: string): void {
  if (!sent || epoch !== ckEpoch) return;
  const stored = lsGet(CK_SESSION);
  // If two windows send the same session, Apple refuses one of them, and that window removes the stored session.
  const removedByRefusal = !stored && lsGet(LINKED_PROVIDER) === 'icloud';
  if (stored === sent || removedByRefusal) ckSave(next);
  else if (!stored) ckHeld = { used: ckHeld?.used ?? sent, next };
}

/** Forgets a session that Apple rejected. A different one that was stored in the meantime stays. */
export function rejectSession({ sent }: SessionUse, next: string | null): void {
  if (sent && lsGet(CK_SESSION) === (next ?? sent)) lsSet(CK_SESSION, null);
  ckHeld = ckLast = null;
}

function ckSave(session: string): boolean {
  ckLast = session;
  const stored = lsSet(CK_SESSION, session);
  dispatchEvent(new Event('zarn-secrets'));
  return stored;
}
