/** One run of the two-way sync for one link. docs/calendars.md explains how it decides. */
import { needsSignIn } from '../../cloudsync/adapter';
import { reason } from '../../core/base/text';
import { cloud, cloudKnown, sync } from '../../core/store/cloud';
import { same } from '../../core/store/compare';
import { wasErased, isSealed } from '../../core/store/database';
import { lsGet, lsSet } from '../../core/store/device';
import { time } from '../../core/store/shape';
import { remind } from '../../core/ui/messages';
import { TZ } from '../moments';
import { isSound, unreadable } from '../services/service';
import { EventMap } from './event-map';
import { LINKS, SERVICE_NAMES, SERVICES, setState, type Link, type ServiceId } from './links';
import { matchByKey, spanOf } from './listing';
import { applyPull, planPull, retimedBy, takeOver } from './pull';
import { markUnsent, possiblyOutdated, removeUnwanted, sendEvents, wantedEvents } from './push';
import { shiftFor } from './zone';

interface Run {
  readonly link: Link;
  readonly serviceId: ServiceId;
  readonly generation: number;
  /** The calendar id that was stored when the run began. */
  readonly keptId: string | null;
  calendarId: string | null;
  map?: EventMap;
}

const ABOUT_SIGN_IN = /auth|sign|token|consent|expired|401/i;
const CHANGES_WAITING =
  'Some changes are waiting until your linked storage can be read: see Storage, sync & backups';

/** The zone that this device was in at its last run of the account link. */
const LAST_ZONE = 'huvo-cal-zone';

/** Ends a run without a failure, because its link is gone, the app was sealed, or a time zone may have changed. */
class Stopped extends Error {}

/** The "paused" toast is shown once, until the account link works again. */
let pausedWasShown = false;

/** Never rejects: the outcome is in the link's state. An interactive run asks for its sign-in before any await. */
export async function runSync(link: Link, interactive: boolean): Promise<void> {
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
  setState(link, 'syncing');

  let failure: unknown = null;
  try {
    await exchange(run, interactive);
  } catch (error) {
    failure = error;
  }
  link.busy = false;
  if (isBound(run)) {
    save(run);
    report(run, failure, interactive);
  } else {
    setState(link, 'idle');
    // The link changed during the run. Run again, in case a new calendar was connected.
    link.again = true;
  }

  if (!link.again) return;
  link.again = false;
  await runSync(link, false);
}

/** @param mayMoveZone false for the second pass, after the link has moved to this device's zone */
async function exchange(run: Run, interactive: boolean, mayMoveZone = true): Promise<void> {
  function checkpoint(): void {
    if (isSealed() || !isBound(run)) throw new Stopped();
  }
  function startAgain(): never {
    link.again = true;
    throw new Stopped();
  }
  const { link, serviceId } = run;
  const deviceZone = TZ();
  const service = SERVICES[serviceId](checkpoint);
  // Sync the storage before creating a calendar. If another device has created one, the run restarts with it.
  const calendarId = await service.ensureCalendar(run.calendarId, interactive, catchUpWithStorage);
  run.calendarId = calendarId;
  link.reached = true;
  // Google can't find a calendar by name. If the app were closed before saving the id, it would create another.
  if (isBound(run)) save(run);

  let upToDate = await catchUpWithStorage();
  checkpoint();
  const stored = link.record();
  const zone = stored?.zone?.name;
  const map = new EventMap(stored?.events ?? {});
  run.map = map;
  const listed = (await service.list(calendarId, spanOf(wantedEvents(), map))).filter(event => event.huvoId);
  checkpoint();
  if (!listed.every(isSound)) throw unreadable(SERVICE_NAMES[serviceId]);

  const shift = shiftFor(zone);
  const matches = matchByKey(listed, map);
  const retimed = retimedBy(planPull(matches, map, shift));
  if (retimed.length && upToDate && isShared(link)) {
    // The new times may come from another device changing the link's time zone. It uploads that first, so check.
    upToDate = await catchUpWithStorage();
    checkpoint();
    if (!same(link.record(), stored)) startAgain();
  }
  // The device's time zone changed during the request, so Microsoft's local times are in the old zone.
  if (TZ() !== deviceZone) startAgain();

  // A restored backup may have an outdated time zone, so overwrite these events instead of pulling their times.
  if (isFromBackup(link)) for (const key of retimed) map.set(key, { ...map.get(key), hash: '' });
  if (upToDate) takeOver(matches, map);
  const pull = planPull(matches, map, shift);
  if (upToDate) applyPull(pull, map);

  const push = { service, calendarId, matches, map, shift };
  const wanted = wantedEvents().map(shift.toLink);
  const heldBack = possiblyOutdated(upToDate ? [] : wanted, push);
  const toSend = wanted.filter(event => !heldBack.has(event));
  markUnsent(toSend, push);
  const movesZone =
    mayMoveZone && upToDate && claimsZone(link, deviceZone, interactive) && zone !== deviceZone;
  save(run, movesZone || !zone ? deviceZone : undefined);
  if (movesZone && (zone || listed.length)) {
    // Upload the new time zone before shifting any event, or other devices would take the shifts for edits.
    await sync({ quiet: true });
    return exchange(run, false, false);
  }

  await sendEvents(toSend, push);
  // The storage's merge brings deleted entries back. Deleting them again would upload the database after every run.
  await removeUnwanted(wanted, push, isShared(link));
  if (!upToDate && (pull.patches.size || heldBack.size)) throw new Error(CHANGES_WAITING);
}

/** Whether other devices use the link too, through the linked storage. */
const isShared = (link: Link): boolean => link === LINKS.account && !!cloud.adapter;

/**
 * Whether the link came from a backup or an import. Without a linked storage, every run stores this device's time zone
 * in the link, so a different zone must have been restored.
 */
function isFromBackup(link: Link): boolean {
  const zone = link.record()?.zone;
  return link === LINKS.account && !isShared(link) && !!zone && zone.name !== lsGet(LAST_ZONE);
}

/**
 * Whether the link should switch to this device's time zone: when the device's zone has changed, the user started the
 * sync, or no other device shares the link. If every run switched it, devices in two zones would keep resending all
 * events. Stores the device's zone for the next call.
 */
function claimsZone(link: Link, deviceZone: string, interactive: boolean): boolean {
  if (link === LINKS.phone) return true;
  if (lsGet(LAST_ZONE) === deviceZone) return interactive || !isShared(link);
  lsSet(LAST_ZONE, deviceZone);
  return true;
}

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
function save({ link, calendarId, map }: Run, newZone?: string): void {
  const stored = link.record();
  if (!stored || !(newZone || map?.hasChanges || calendarId !== stored.calendarId)) return;
  const events = map?.flushInto(stored.events) ?? stored.events;
  const updatedAt = Math.max(Date.now(), time(stored.zone?.updatedAt) + 1);
  link.save({ calendarId, events, ...(newZone && { zone: { name: newZone, updatedAt } }) });
}

function report({ link, serviceId }: Run, failure: unknown, interactive: boolean): void {
  const isAccount = link === LINKS.account;
  if (failure instanceof Stopped) return setState(link, 'idle');
  if (failure === null) {
    if (isAccount) pausedWasShown = false;
    return setState(link, 'ok');
  }
  const message = reason(failure);
  const needsAuth = needsSignIn(failure) || ABOUT_SIGN_IN.test(message);
  setState(link, needsAuth ? 'needs-auth' : 'error', message);
  if (!needsAuth || !isAccount || interactive || pausedWasShown) return;
  pausedWasShown = true;
  remind(
    `${SERVICE_NAMES[serviceId]} is paused until you sign in again: Bookings → Calendar & email → Sync now.`,
    0,
  );
}
