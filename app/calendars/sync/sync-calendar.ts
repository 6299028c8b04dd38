/** Starts runs, one window at a time. Otherwise every window would find a new booking's event missing, and create it. */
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

  // A sign-in window opens only straight from the tap, so these runs can't wait. They hold the lock if it is free.
  if (interactive) void runAll();
  if (started || links.some(link => link.service() && !link.busy))
    try {
      await navigator.locks.request(LOCK, { ifAvailable: interactive }, runAll);
    } catch {
      // Web Locks are missing on plain http and refused in some private modes. Running without them is the lesser evil.
    }
  await runAll();
}
