/** Syncs shortly after the bookings change. `plug.ts` loads this once a calendar is linked. */
import { isSealed } from '../../core/store/database';
import { calendarBookings } from '../events';
import { hasFailed, LINKS, whenLinkIdle } from './links';
import { syncCalendar } from './sync-calendar';

/** A burst of changes is synced once, this many ms after the last. */
const DELAY = 1500;

/** The bookings' ids and timestamps when the last run was scheduled. Null makes the next call schedule one. */
let lastSignature: string | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;

/** Schedules a run if the bookings have changed, or the last run failed. */
export function syncIfDue(): void {
  if (isSealed() || !Object.values(LINKS).some(link => link.service())) return;
  const signature = JSON.stringify(
    calendarBookings().map(({ id, updatedAt, deliverables }) => [id, updatedAt, deliverables?.length ?? 0]),
  );
  if (signature === lastSignature) return;
  lastSignature = signature;
  clearTimeout(timer);
  timer = setTimeout(() => void run(), DELAY);
}

/** Schedules a run even if nothing has changed here. */
export function syncSoon(): void {
  lastSignature = null;
  syncIfDue();
}

async function run(): Promise<void> {
  await syncCalendar();
  // If a run was already in progress, `syncCalendar` only queued another, so wait for that too.
  await Promise.all(Object.values(LINKS).map(whenLinkIdle));
  if (Object.values(LINKS).some(link => link.service() && hasFailed(link))) lastSignature = null;
}
