/** CloudKit's failures, worded for the user. */
import { withoutFullStop } from '../../core/base/text';
import { StorageError } from '../adapter';
import { asText, type Json } from '../signin/http';

const BUSY = 'iCloud is busy. Zarn will try again shortly';

const CK_WORDS = new Map([
  [
    'QUOTA_EXCEEDED',
    'Your iCloud storage is full. Free up some space in iCloud, or choose another way to keep a copy',
  ],
  ['THROTTLED', BUSY],
  ['TRY_AGAIN_LATER', BUSY],
  ['SERVICE_UNAVAILABLE', 'iCloud is not answering right now. Zarn will try again shortly'],
  [
    'ZONE_NOT_FOUND',
    'iCloud isn’t set up for this Apple ID yet. Turn on iCloud on one of your Apple devices, then try again',
  ],
  [
    'AUTHENTICATION_FAILED',
    'iCloud didn’t accept Zarn’s app details. The Zarn publisher needs to check the iCloud set-up',
  ],
  [
    'ACCESS_DENIED',
    'iCloud didn’t let Zarn in. If you use Advanced Data Protection, turn on Access iCloud Data on the Web (iPhone Settings → your name → iCloud), then sign in again',
  ],
]);

/** CloudKit reports errors for a whole request, and also for single entries of a successful response. */
export const errorCode = (result: Json): string => asText(result.serverErrorCode);

/** The codes of errors that end by themselves, so that the sync can simply be tried again. */
const PASSING = new Set([
  'THROTTLED',
  'TRY_AGAIN_LATER',
  'SERVICE_UNAVAILABLE',
  'INTERNAL_ERROR',
  'CONFLICT',
]);

export class CloudKitError extends StorageError {
  /** CloudKit's `serverErrorCode`, or an empty string. */
  readonly code: string;

  constructor(result: Json, status = 200) {
    const code = errorCode(result);
    const isPassing = PASSING.has(code) || status >= 500;
    const said = `iCloud said: ${asText(result.reason) || code || `error ${status}`}`;
    const advice = isPassing ? 'Zarn will try again shortly' : 'Tap Sync now to try again';
    super(isPassing ? 'wait' : null, CK_WORDS.get(code) ?? `${withoutFullStop(said)}. ${advice}`);
    this.code = code;
  }
}

export class CloudKitSignedOut extends Error {
  override name = 'NotAllowedError';
  /** Apple's sign-in page, or an empty string. */
  readonly redirectURL: string;

  constructor(redirectURL: string) {
    super('iCloud wants you to sign in again');
    this.redirectURL = redirectURL;
  }
}
