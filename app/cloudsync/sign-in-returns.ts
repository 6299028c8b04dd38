/** Finishes the sign-ins that left the page. Their answers arrive in the address of a fresh start. */
import { cloud } from '../core/store/cloud';
import { emit, isSealed } from '../core/store/database';
import { messageOf, type StorageAdapter } from './adapter';
import { stillLinked } from './linked';
import { firstSyncFailed, rememberLink, undoLink } from './linking';
import type { StorageProvider } from './provider';
import { PROVIDERS } from './providers';
import { toastAtStart } from './signin/start-toast';

/** Returns the linked service whose sign-in only the first sync can prove. The caller then runs `checkFirstSync`. */
export async function finishSignIns(): Promise<StorageProvider | null> {
  let unproven: StorageProvider | null = null;
  for (const provider of PROVIDERS) {
    if (!(await finish(provider))) continue;
    if (provider.createAdapter().signInIsUnproven) unproven = provider;
    else toastAtStart(`Connected to ${provider.name}`);
  }
  return unproven;
}

/** Keeps a link whose first sync worked, and takes back any other. */
export function checkFirstSync(adapter: StorageAdapter): void {
  if (!stillLinked(adapter)) return;
  if (isSealed() || cloud.status === 'synced') return toastAtStart(`Connected to ${adapter.label}`);
  if (!firstSyncFailed()) return;
  const reason = cloud.error || `${adapter.label} didn’t finish connecting. Tap Connect to try again.`;
  undoLink(adapter, reason);
  toastAtStart(reason);
}

/** Returns whether a sign-in came back and its link was stored. */
async function finish({ id, signIn }: StorageProvider): Promise<boolean> {
  try {
    if (!(await signIn?.finish?.())) return false;
    rememberLink(id);
    return true;
  } catch (error) {
    cloud.notice = messageOf(error);
    emit('status');
    toastAtStart(cloud.notice);
    return false;
  }
}
