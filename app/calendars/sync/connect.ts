/** Connects and disconnects calendars. Disconnecting leaves the calendar and its events as they are. */
import { isAbortError } from '../../cloudsync/adapter';
import { MicrosoftHandoff } from '../../cloudsync/microsoft/errors';
import { NOT_SAVED } from '../../cloudsync/signin/errors';
import { whenUnsealed } from '../../cloudsync/when-unsealed';
import { calendar } from '../../core/native';
import { changeSetting, db, isSealed } from '../../core/store/database';
import { toast } from '../../core/ui/messages';
import { phoneCalendar } from '../services/phone';
import {
  accountService,
  ADAPTERS,
  calState,
  hasFailed,
  LINKS,
  phoneState,
  setLinkState,
  whenLinkIdle,
  type AccountService,
  type SyncedLink,
  type LinkName,
  type ServiceId,
} from './links';
import { phoneLink, setPhoneLink } from './phone-link';
import { syncCalendar } from './sync-calendar';

/**
 * Call this straight from a tap. On failure it rejects with a message for the user, and the calendar stays
 * disconnected. On the web, Microsoft's sign-in redirects the page, so the promise never settles and the next start-up
 * finishes connecting.
 */
export const connectCalendar = (service: ServiceId): Promise<void> =>
  service === 'apple' ? connectPhone() : connectAccount(service);

export function disconnectCalendar(which: LinkName = 'account'): void {
  if (which === 'phone') setPhoneLink(null);
  else {
    const service = accountService();
    if (service) ADAPTERS[service]().signOut();
    changeSetting('calSync', link => {
      link.calendarFor = link.provider || link.calendarFor || null;
      link.provider = null;
      link.events = {};
    });
  }
  reset(LINKS[which]);
}

async function connectPhone(): Promise<void> {
  if (!calendar.available())
    throw new Error('The phone’s calendar is only available in the Zarn app on an iPhone.');
  await phoneCalendar().signIn();
  await whenUnsealed();
  if (!setPhoneLink({ calendarId: null, events: {} })) throw new Error(NOT_SAVED);
  reset(LINKS.phone);
  await firstRun('phone');
  if (!hasFailed(LINKS.phone) || phoneLink()?.calendarId) return;
  const { error } = phoneState;
  disconnectCalendar('phone');
  throw new Error(error || 'Could not reach the calendar');
}

async function connectAccount(service: AccountService): Promise<void> {
  try {
    await ADAPTERS[service]().signIn();
  } catch (error) {
    if (isAbortError(error)) return;
    if (error instanceof MicrosoftHandoff) return toast(error.message);
    throw error;
  }
  await whenUnsealed();
  // After a double tap, starting over would abandon the calendar that the first run is creating.
  if (accountService() === service && LINKS.account.busy) return;
  changeSetting('calSync', link => {
    // Reusing the calendar of an earlier link avoids leaving another full "Zarn bookings" behind.
    if ((link.calendarFor || link.provider) !== service) link.calendarId = null;
    link.provider = service;
    link.calendarFor = service;
    link.events = {};
  });
  reset(LINKS.account);
  await firstRun('account');

  const { error } = calState;
  if (LINKS.account.failure instanceof MicrosoftHandoff) return toast(error);
  if (!hasFailed(LINKS.account) || (db.calSync.calendarId && LINKS.account.reached)) return;
  changeSetting('calSync', link => void (link.provider = null));
  reset(LINKS.account);
  throw new Error(error || 'Sign-in did not finish');
}

/**
 * Syncs a new link and waits for success or failure. A run of the previous link may have to end first, and a run that
 * was interrupted by sealing is repeated after the unseal.
 */
async function firstRun(which: LinkName): Promise<void> {
  do {
    await whenUnsealed();
    await syncCalendar({ interactive: true, which });
    await whenLinkIdle(LINKS[which]);
  } while (isSealed());
}

/** Stops a run that is under way from sending or saving anything more. */
function reset(link: SyncedLink): void {
  link.generation++;
  setLinkState(link, 'idle');
}
