/** The two calendar links, and their state in this window. */
import { signal } from '../../core/base/signal';
import type { Key } from '../../core/keys';
import { calendar } from '../../core/native';
import { changeSetting, db } from '../../core/store/database';
import { lsGet } from '../../core/store/device';
import { googleCalendar } from '../services/google';
import { microsoftCalendar } from '../services/microsoft';
import { phoneCalendar } from '../services/phone';
import type { ServiceFactory } from '../services/service';
import { phoneLink, setPhoneLink, type LinkRecord } from './phone-link';

export type AccountService = 'google' | 'microsoft';
/** "apple" is the phone's own calendar. */
export type ServiceId = AccountService | 'apple';
export type LinkName = 'account' | 'phone';

export interface LinkState {
  status: 'idle' | 'syncing' | 'ok' | 'error' | 'needs-auth';
  /** The failure's message while the status is "error" or "needs-auth". */
  error: string;
  /** When the last successful run ended, or 0. */
  at: number;
}

export interface SyncedLink {
  /** The device key for the time zone that this device was in at the link's last run. */
  readonly zoneKey: Key;
  /** Returns null while the link is not connected. */
  service(): ServiceId | null;
  record(): LinkRecord | null;
  save(fields: Partial<LinkRecord>): void;
  readonly state: LinkState;
  /** A run is under way. */
  busy: boolean;
  /** Another run was asked for meanwhile. */
  again: boolean;
  /** The current or last run found or created the calendar. */
  reached: boolean;
  /** What ended the last run, or null if it succeeded. */
  failure: unknown;
  /** Incremented at every connect and disconnect, so that a run can tell when its link was replaced. */
  generation: number;
}

export const ADAPTERS: Record<AccountService, ServiceFactory> = {
  google: googleCalendar,
  microsoft: microsoftCalendar,
};
export const SERVICES: Record<ServiceId, ServiceFactory> = { ...ADAPTERS, apple: phoneCalendar };

export const SERVICE_NAMES: Record<ServiceId, string> = {
  google: 'Google Calendar',
  microsoft: 'Microsoft 365 / Outlook',
  apple: 'This phone’s calendar',
};

export const calState: LinkState = { status: 'idle', error: '', at: 0 };
export const phoneState: LinkState = { ...calState };

const NEVER_RUN = { busy: false, again: false, reached: false, failure: null, generation: 0 };

export const LINKS: Record<LinkName, SyncedLink> = {
  account: {
    ...NEVER_RUN,
    zoneKey: 'huvo-cal-zone',
    state: calState,
    service: accountService,
    record: () => db.calSync,
    save: fields => void changeSetting('calSync', link => void Object.assign(link, fields)),
  },
  phone: {
    ...NEVER_RUN,
    zoneKey: 'huvo-cal-phone-zone',
    state: phoneState,
    // This is called before every request, so it avoids parsing the stored JSON.
    service: () => (calendar.available() && lsGet('huvo-cal-phone')?.startsWith('{') ? 'apple' : null),
    record: phoneLink,
    // A failed localStorage write loses nothing: the next run finds the events in the calendar by their keys.
    save: fields => void setPhoneLink({ calendarId: null, events: {}, ...phoneLink(), ...fields }),
  },
};

/** Returns the linked account service, or null. Older links can also have "apple" as the provider: ignore that. */
export function accountService(): AccountService | null {
  const { provider } = db.calSync;
  return provider === 'google' || provider === 'microsoft' ? provider : null;
}

const changed = signal();

/** Calls the listener after every state change of either link. Returns a function that unsubscribes. */
export const onCalChange = (listener: (state: LinkState) => void): (() => void) =>
  changed.on(() => listener(calState));

export function setLinkState({ state }: SyncedLink, status: LinkState['status'], error = ''): void {
  Object.assign(state, { status, error }, status === 'ok' && { at: Date.now() });
  changed.emit();
}

/** Resolves when the link's run has ended, along with any that was queued behind it. */
export const whenLinkIdle = (link: SyncedLink): Promise<void> => changed.until(() => !link.busy);

export const hasFailed = ({ state }: SyncedLink): boolean =>
  state.status === 'error' || state.status === 'needs-auth';
