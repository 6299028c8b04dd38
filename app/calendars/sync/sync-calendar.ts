/** Runs the calendar sync in one window at a time. Otherwise every window would create an event for a new booking. */
import { LINKS, type LinkName } from './links';
import { runSync } from './run';

interface SyncCalendarOptions {
  /** The user tapped for this run, so it may open a sign-in. */
  interactive?: boolean;
  /** Both links if omitted. */
  which?: LinkName;
}

const LOCK = 'zarn-calendar-sync';

/** Resolves when the runs have ended. It never rejects: each outcome is in its link's state. */
export async function syncCalendar({ interactive = false, which }: SyncCalendarOptions = {}): Promise<void> {
  const links = which ? [LINKS[which]] : Object.values(LINKS);
  let started: Promise<unknown> | undefined;
  const runAll = (): Promise<unknown> =>
    (started ??= Promise.all(links.map(link => runSync(link, interactive))));

  // A sign-in popup must open during the tap, so an interactive run starts without waiting for the lock.
  if (interactive) void runAll();
  if (started || links.some(link => link.service() && !link.busy))
    try {
      await navigator.locks.request(LOCK, { ifAvailable: interactive }, runAll);
    } catch {
      // Web Locks are missing on plain http and refused in some private modes. Sync without the lock there.
    }
  await runAll();
}
