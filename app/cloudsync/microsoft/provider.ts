/*
 * Describes OneDrive to the rest of the app and completes a Microsoft sign-in that has come back,
 * for the storage or for the Outlook calendar. `finish` gets the purpose from `microsoftFinish`: a
 * calendar is linked here, while OneDrive is left to the caller by returning true. A failure goes
 * through `undo` before it is thrown on, so no link remains that never worked.
 */
import { LINKED_PROVIDER } from '../../core/keys';
import { changeSetting, db } from '../../core/store/database';
import { lsGet, lsSet } from '../../core/store/device';
import { outlookConnected } from '../events';
import { linkOrUndo } from '../linking';
import type { StorageProvider } from '../provider';
import { settings, signIn } from '../registrations';
import { toastAtStart } from '../signin/start-toast';
import { onedriveAdapter } from './adapter';
import { microsoftFinish } from './auth';
import { MicrosoftSignInError } from './errors';

export const connectOneDrive = (): Promise<void> => linkOrUndo(onedriveAdapter());

export const onedrive: StorageProvider = {
  id: 'onedrive',
  name: 'OneDrive',
  icon: '🔷',
  folded: true,
  createAdapter: onedriveAdapter,
  signIn: {
    line: 'Sign in and tap Accept. About once a day Microsoft asks again: one tap.',
    isAvailable: () => signIn.available('microsoft'),
    connect: connectOneDrive,
    finish,
    namesAccount: true,
    usesOwnApp: () => signIn.usingOwn('microsoft'),
    ownApp: { label: 'Microsoft application (client) ID', id: settings.ownMsId, setId: settings.setMsId },
  },
};

/** The same sign-in also serves the Outlook calendar, so one that came back may have been for that alone. */
async function finish(): Promise<boolean> {
  // False means that there is no storage to link: either no response was waiting, or it was for
  // the calendar.
  try {
    const intent = await microsoftFinish();
    if (intent === 'calendar') linkOutlook();
    return intent === 'onedrive';
  } catch (error) {
    undo(error);
    throw error;
  }
}

function linkOutlook(): void {
  // The old values must be compared before they are overwritten. With neither set, the calendar id
  // counts as Microsoft's and is kept.
  changeSetting('calSync', link => {
    // The id of a Google calendar means nothing to Microsoft.
    if ((link.calendarFor || link.provider || 'microsoft') !== 'microsoft') link.calendarId = null;
    link.provider = 'microsoft';
    link.calendarFor = 'microsoft';
  });
  toastAtStart('Connected to Outlook');
  outlookConnected.emit();
}

/** Removes a link that never had a working sign-in. */
function undo(error: unknown): void {
  if (!(error instanceof MicrosoftSignInError)) return;
  // Without `first`, an account was already held, so the existing link stays and the user can sign
  // in again.
  if (error.intent === 'onedrive' && error.first && lsGet(LINKED_PROVIDER) === 'onedrive')
    lsSet(LINKED_PROVIDER, null);
  // A chosen calendar shows that the link worked before, so it is kept.
  if (error.intent === 'calendar' && !db.calSync.calendarId)
    changeSetting('calSync', link => void (link.provider = null));
}
