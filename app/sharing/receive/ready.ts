import { cloud, cloudKnown, sync } from '../../core/store/cloud';
import { isSealed } from '../../core/store/database';
import { covered } from '../../core/ui/cover';
import { toast } from '../../core/ui/messages';
import { isLocked } from '../../lock/locked';
import { linkBlockers } from '../slots';

/** The longest wait for the cloud copy, in ms. */
const READ_FOR = 4000;
const NOTE_AFTER = 800;
const POLL_EVERY = 400;

/**
 * Resolves when the app can ask about a link. It syncs first: another of the user's devices may have added the same link,
 * and this one would then offer a second copy instead of an update.
 */
export async function ready(): Promise<void> {
  await until(canAsk);
  await readCloudCopy();
  await until(canAsk);
}

/** Resolves when the user has unlocked the app. */
export const unlocked = (): Promise<void> => until(isOpen);

const isOpen = (): boolean =>
  !isLocked() && !isSealed() && !covered() && !document.querySelector('.terms-gate');

const canAsk = (): boolean => isOpen() && !linkBlockers.entries().some(holds => holds());

async function until(condition: () => boolean): Promise<void> {
  while (!condition()) await sleep(POLL_EVERY);
}

async function readCloudCopy(): Promise<void> {
  const note = setTimeout(() => cloud.adapter && toast('Checking your cloud storage first…'), NOTE_AFTER);
  // A failed sync doesn't reject. The preview reads it from `cloud.status`.
  const read = cloudKnown.then(() => (cloud.adapter ? sync({ quiet: true, join: true }) : undefined));
  await Promise.race([read, sleep(READ_FOR)]);
  clearTimeout(note);
}

const sleep = (ms: number): Promise<void> => new Promise(resolve => setTimeout(resolve, ms));
