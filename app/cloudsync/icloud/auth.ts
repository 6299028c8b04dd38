/** Signing in with an Apple ID. Apple's page has no `state` parameter, so a response is trusted only shortly after we left. */
import { auth } from '../../core/native';
import { CLOUD_APPS } from '../../core/settings';
import { lsGet, lsSet, pageLocation } from '../../core/store/device';
import { toast } from '../../core/ui/messages';
import { abortError } from '../adapter';
import { signIn } from '../registrations';
import { AWAY, NOT_SAVED, notOn, replaced } from '../signin/errors';
import { cameBack, desktopAway } from '../signin/open';
import { CloudKitSignedOut } from './errors';
import { ckRequest, ckToken } from './request';
import { endSession, hasSession, startSession } from './session';

/** When this device left for Apple's page, in epoch ms. */
const CK_PENDING = 'huvo-icloud-pending';
const PENDING_MS = 600_000;

const APPLE_ERR = new Map([
  ['address_taken', AWAY],
  ['timed_out', 'The Apple sign-in in your web browser wasn’t finished. Tap Connect to try again'],
]);

/**
 * Resolves only in the desktop shell. Elsewhere the page leaves for Apple, this rejects with an `AbortError`, and
 * `icloudFinish` completes the sign-in at the next start.
 */
export async function icloudSignIn(): Promise<void> {
  if (!signIn.available('icloud')) throw notOn('iCloud');
  const onPhone = auth.available();
  if (!onPhone && globalThis.zarnDesktop) return signInOnDesktop();
  const url = await appleSignInAddress(onPhone);
  if (!lsSet(CK_PENDING, String(Date.now()))) throw new Error(NOT_SAVED);
  pageLocation.goTo(onPhone ? await cameBack(url) : url);
  throw abortError('Going to Apple to sign in');
}

/** Takes the session from the page's URL. Returns false if the URL holds none. */
export async function icloudFinish(): Promise<boolean> {
  // URLSearchParams would turn a "+" in the session into a space.
  const session = /[?&](?:ckWebAuthToken|ckSession)=([^&]+)/.exec(location.search)?.[1];
  const leftAt = Number(lsGet(CK_PENDING));
  lsSet(CK_PENDING, null);
  if (!session) return false;
  history.replaceState(null, '', location.pathname + location.hash);
  // Otherwise a link from someone else could make this device copy its data into their iCloud.
  if (!leftAt || Date.now() - leftAt > PENDING_MS)
    throw new Error(
      'That iCloud sign-in wasn’t started here, or it took too long. Tap Connect next to iCloud to sign in.',
    );
  if (!startSession(percentDecode(session))) throw new Error(NOT_SAVED);
  return true;
}

async function signInOnDesktop(): Promise<void> {
  const desktop = globalThis.zarnDesktop;
  if (desktopAway() || !desktop?.icloudSignIn) throw new Error(AWAY);
  toast('Carry on in your web browser: sign in with your Apple ID there, then come back to Zarn.');
  const { container, environment = '' } = CLOUD_APPS.icloud;
  const response = await desktop.icloudSignIn({ container, apiToken: ckToken(), environment });
  const { error = '', ckSession } = response ?? {};
  if (error === 'replaced') throw replaced();
  if (error || !ckSession)
    throw new Error(APPLE_ERR.get(error) ?? 'Apple sign-in didn’t finish. Tap Connect to try again');
  if (!startSession(ckSession)) throw new Error(NOT_SAVED);
}

/**
 * CloudKit gives the URL of its sign-in page in its refusal of a request that has no session.
 * @param marked Apple redirects back to the request's referrer, so "?app=icloud" there tells
 *   `inline/signin-return.js` to hand the response to the phone app.
 */
async function appleSignInAddress(marked: boolean): Promise<string> {
  // After a sign-out in another window, this page still remembers a working session, and Apple would not refuse it.
  if (!hasSession()) endSession();
  const { pathname, hash } = location;
  if (marked) history.replaceState(history.state, '', `${pathname}?app=icloud`);
  try {
    await ckRequest('public', 'users/caller', { fullReferrer: marked });
  } catch (error) {
    if (error instanceof CloudKitSignedOut && /^https?:\/\//.test(error.redirectURL))
      return error.redirectURL;
    throw error;
  } finally {
    if (marked) history.replaceState(history.state, '', pathname + hash);
  }
  throw new Error('Apple sign-in didn’t start. Tap Connect to try again');
}

function percentDecode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    // A stray "%" means that the text was not encoded.
    return text;
  }
}
