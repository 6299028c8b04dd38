/** One run of the two-way sync for one link. docs/calendars.md explains how it decides. */
import { isPermissionError, messageOf } from '../../cloudsync/adapter';
import { count, reason } from '../../core/base/text';
import { cloud, cloudKnown, sync } from '../../core/store/cloud';
import { wasErased, isSealed } from '../../core/store/database';
import { lsGet, lsSet } from '../../core/store/device';
import { remind } from '../../core/ui/messages';
import { TZ } from '../moments';
import { isValidEvent, unreadableCalendar } from '../services/service';
import { EventMap } from './event-map';
import { LINKS, SERVICE_NAMES, SERVICES, setLinkState, type SyncedLink, type ServiceId } from './links';
import { matchByKey, spanOf } from './listing';
import { applyPull, planPull, adoptListedEvents } from './pull';
import {
  noteAboutToSend,
  possiblyOutdatedEvents,
  removeUnwanted,
  sendEvents,
  wantedEvents,
  type RefusedEvent,
} from './push';
import { RunZones } from './zone';

interface Run {
  readonly link: SyncedLink;
  readonly serviceId: ServiceId;
  readonly generation: number;
  /** The calendar id that was stored when the run began. */
  readonly keptId: string | null;
  calendarId: string | null;
  map?: EventMap;
}

const CHANGES_WAITING =
  'Some changes are waiting until your linked storage can be read: see Storage, sync & backups';

/** Ends a run without a failure, because its link is gone, the app was sealed, or the time zone changed. */
class Stopped extends Error {}

/** The "paused" toast is shown once, until the account link works again. */
let pausedWasShown = false;

/** Never rejects: the outcome is in the link's state. An interactive run asks for its sign-in before any await. */
export async function runSync(link: SyncedLink, interactive: boolean): Promise<void> {
  const serviceId = link.service();
  if (!serviceId || isSealed()) return;
  if (link.busy) {
    link.again = true;
    return;
  }
  const keptId = link.record()?.calendarId ?? null;
  const run: Run = { link, serviceId, generation: link.generation, keptId, calendarId: keptId };
  link.busy = true;
  link.reached = false;
  setLinkState(link, 'syncing');

  let failure: unknown = null;
  try {
    await exchange(run, interactive);
  } catch (error) {
    failure = error;
  }
  link.busy = false;
  link.failure = failure;
  if (isBound(run)) {
    save(run);
    report(run, failure, interactive);
  } else {
    setLinkState(link, 'idle');
    // The link changed during the run. Run again, in case a new calendar was connected.
    link.again = true;
  }

  if (!link.again) return;
  link.again = false;
  await runSync(link, false);
}

async function exchange(run: Run, interactive: boolean): Promise<void> {
  function checkpoint(): void {
    if (isSealed() || !isBound(run)) throw new Stopped();
  }
  const { link, serviceId } = run;
  const zones = new RunZones();
  const service = SERVICES[serviceId](checkpoint);
  // Sync the storage before creating a calendar. If another device has created one, the run restarts with it.
  const calendarId = await service.ensureCalendar(run.calendarId, interactive, catchUpWithStorage);
  run.calendarId = calendarId;
  link.reached = true;
  // Google can't find a calendar by name. If the app were closed before saving the id, it would create another.
  if (isBound(run)) save(run);

  const upToDate = await catchUpWithStorage();
  checkpoint();
  const stored = link.record();
  const map = new EventMap(stored?.events ?? {}, zones);
  run.map = map;
  const listed = (await service.list(calendarId, spanOf(wantedEvents(), map))).filter(event => event.huvoId);
  checkpoint();
  if (!listed.every(isValidEvent)) throw unreadableCalendar(SERVICE_NAMES[serviceId]);
  if (TZ() !== zones.own) {
    // The device's time zone changed during the request, so Microsoft's local times are in the old zone.
    link.again = true;
    throw new Stopped();
  }

  const matches = matchByKey(listed, map, zones);
  if (upToDate) adoptListedEvents(matches, map);
  const pull = planPull(matches, map, zones);
  if (upToDate) applyPull(pull, map);

  const hasTravelled = upToDate && lsGet(link.zoneKey) !== zones.own;
  const push = { service, calendarId, matches, map, zones, hasTravelled };
  const wanted = wantedEvents();
  const heldBack = possiblyOutdatedEvents(upToDate ? [] : wanted, push);
  const toSend = wanted.filter(event => !heldBack.has(event));
  noteAboutToSend(toSend, push);
  save(run);
  const refused = await sendEvents(toSend, push);
  if (hasTravelled && isBound(run)) lsSet(link.zoneKey, zones.own);
  // The storage's merge brings deleted entries back. Deleting them again would upload the database after every run.
  await removeUnwanted(wanted, push, { keepUnlisted: isShared(link), keepEdited: !upToDate });
  if (refused.length) throw new Error(refusalOf(refused));
  if (!upToDate && (pull.edits.size || pull.pushed.size || heldBack.size)) throw new Error(CHANGES_WAITING);
}

function refusalOf([first, ...more]: RefusedEvent[]): string {
  const others = more.length ? ` and ${count(more.length, 'other event')}` : '';
  return `“${first?.event.title}”${others} could not be sent: ${reason(first?.error)}`;
}

/** Whether other devices use the link too, through the linked storage. */
const isShared = (link: SyncedLink): boolean => link === LINKS.account && !!cloud.adapter;

/**
 * Merges the linked storage's copy, and returns false if it can't be read. Without it, what another device pushed would
 * look like an edit made in the calendar.
 */
async function catchUpWithStorage(): Promise<boolean> {
  await cloudKnown;
  await sync({ quiet: true, join: true });
  // Another storage sync was queued behind that one and has now started, so wait for it too.
  if (cloud.status === 'saving') await sync({ quiet: true, join: true });
  return cloud.status === (cloud.adapter ? 'synced' : 'off');
}

/**
 * Whether the link is still the one that the run began with. False after the device is erased, so that the run doesn't
 * delete every event to match the empty database.
 */
function isBound({ link, serviceId, generation, keptId, calendarId }: Run): boolean {
  if (wasErased() || link.generation !== generation || link.service() !== serviceId) return false;
  // Another device may have replaced the account's calendar. A phone link's calendar changes only here.
  const storedId = link === LINKS.account ? link.record()?.calendarId : keptId;
  return !storedId || storedId === keptId || storedId === calendarId;
}

/** Stores what the run has changed so far, if anything. */
function save({ link, calendarId, map }: Run): void {
  const stored = link.record();
  if (stored && (map?.hasChanges || calendarId !== stored.calendarId))
    link.save({ calendarId, events: map?.flushInto(stored.events) ?? stored.events });
}

function report({ link, serviceId }: Run, failure: unknown, interactive: boolean): void {
  const isAccount = link === LINKS.account;
  if (failure instanceof Stopped) return setLinkState(link, 'idle');
  if (failure === null) {
    if (isAccount) pausedWasShown = false;
    return setLinkState(link, 'ok');
  }
  const message = messageOf(failure);
  const needsAuth = isPermissionError(failure);
  setLinkState(link, needsAuth ? 'needs-auth' : 'error', message);
  if (!needsAuth || !isAccount || interactive || pausedWasShown) return;
  pausedWasShown = true;
  remind(
    `${SERVICE_NAMES[serviceId]} is paused until you sign in again: Bookings → Calendar & email → Sync now.`,
    0,
  );
}
