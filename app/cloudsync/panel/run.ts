/** Runs a button's action and tells the user how it ended. */
import { withoutFullStop } from '../../core/base/text';
import { cloud } from '../../core/store/cloud';
import { emit } from '../../core/store/database';
import { toast } from '../../core/ui/messages';
import { isAbortError, messageOf } from '../adapter';
import { isFile } from '../file';
import { BROWSER } from './wording';

/**
 * The action starts synchronously, so that a sign-in window still counts as opened by the tap.
 * @param success shown only if the copy really was made. Defaults to "Connected to …".
 */
export async function run(action: () => Promise<unknown>, success?: string): Promise<void> {
  const wasLinked = !!cloud.adapter;
  let message: string;
  try {
    message = (await action()) === 'browser' ? BROWSER : outcome(success);
  } catch (error) {
    message = isAbortError(error) ? '' : messageOf(error);
  }
  // Settings may have replaced the panel that was tapped, so every open panel is notified.
  emit('status');
  if (message) toast(message);
  if (cloud.adapter && !wasLinked) await showLinkedCard();
}

/** The "Connected" card is much shorter than the provider list that it replaces, so it can end up off screen. */
async function showLinkedCard(): Promise<void> {
  await window.huvoRedrawn?.();
  for (const card of document.querySelectorAll('.storage-linked')) card.scrollIntoView({ block: 'center' });
}

function outcome(success?: string): string {
  const { adapter, status, error } = cloud;
  if (!adapter) return '';
  if (status === 'synced') return success ?? `Connected to ${adapter.label}. Up to date.`;
  if (status === 'needs-permission')
    return isFile(adapter)
      ? `Zarn needs your permission to use ${adapter.label} again.`
      : `${adapter.label} wants you to sign in again.`;
  return error && `Not copied yet: ${withoutFullStop(error)}. Your changes are safe on this device.`;
}
