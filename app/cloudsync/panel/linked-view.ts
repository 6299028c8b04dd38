/** The panel while a storage is linked: how the copy stands, and what the user can do about it. */
import { h, type Child } from '../../core/base/element';
import { cloud } from '../../core/store/cloud';
import { button } from '../../core/ui/components';
import { buttonRow } from '../../core/ui/control-rows';
import { facts } from '../../core/ui/facts';
import { ask, busy, toast } from '../../core/ui/messages';
import { guardDoubleTap } from '../../core/ui/tap-guard';
import { who } from '../account';
import { DAMAGED_NAME, type StorageAdapter } from '../adapter';
import { createFolder, reconnect, replaceDamagedCopy } from '../engine';
import { isFile } from '../file';
import { eraseCloudCopy, unlinkCloud } from '../linking';
import { providerOf } from '../providers';
import { note, storageName } from './parts';
import { run } from './run';
import { FILE_ICON, statusWord } from './wording';

/**
 * Reads `cloud` once and builds the whole view from it, so a later change of status shows only
 * after another render.
 */
export function linkedView(adapter: StorageAdapter): Child {
  const { status, error, remedy } = cloud;
  const { label } = adapter;
  // Can be missing, as the `FILE_ICON` fallback below allows for. Each use of the provider
  // therefore has to be optional.
  const provider = providerOf(adapter.id);
  // Some storages don't report an account. A stored name then belongs to an earlier link.
  const account = provider?.signIn?.namesAccount && who();
  // This and `damaged` test for different statuses, so at most one of them is true. Each brings
  // its own main button.
  const expired = status === 'needs-permission';
  // An ordinary error has no damaged copy, and offering to replace the copy then would be wrong.
  const damaged = status === 'error' && cloud.damaged !== null;
  // Only an adapter with `writeExtra` can store a second file, so the promise of a kept copy is
  // made only for those.
  const keptBeside = adapter.writeExtra ? `; the damaged copy is kept beside it as ${DAMAGED_NAME}` : '';

  // One button should stand out as the next step. Sync now is `primary` when all is well or when
  // `remedy` is `wait`, where trying again is all there is to do. With `create-folder`, for
  // example, it steps back and the folder button takes the emphasis.
  return [
    h(
      'div',
      { class: 'card storage-linked' },
      storageName(provider?.icon ?? FILE_ICON, `Connected to ${label}`),
      account && note(facts(`Signed in as ${account}`)),
      h(
        'p',
        { class: 'sync-line', 'data-state': status },
        h('b', null, statusWord()),
        status !== 'synced' && error && ` · ${error}`,
      ),
      damaged &&
        h(
          'p',
          { class: 'warn mild' },
          `This device still holds everything. Replace the copy in ${label} with this device’s, and syncing carries on${keptBeside}.`,
        ),
      remedy === 'new-password' && provider?.settings?.newPassword(),
      whereNote(adapter),
      // A tap re-renders the buttons, so the second half of a double tap could land on Disconnect.
      guardDoubleTap(
        h(
          'div',
          { class: 'stack storage-buttons' },
          expired && signInButton(adapter),
          damaged &&
            button(
              'Replace it with this device’s copy',
              () => run(replaceDamagedCopy, 'Replaced. Up to date.'),
              'primary',
            ),
          remedy === 'create-folder' &&
            button('Create the folder again', () => run(createFolder, 'Created. Up to date.'), 'primary'),
          buttonRow(
            button(
              'Sync now',
              () => run(reconnect, 'Up to date. Your copy is saved.'),
              expired || damaged || (remedy && remedy !== 'wait') ? '' : 'primary',
            ),
            button('Disconnect', () => run(unlinkCloud)),
          ),
        ),
      ),
    ),
    note(
      'Disconnecting stops the copying. Everything stays on this device, and the copy in your storage stays where it is.',
    ),
    adapter.erase && button(`Delete Zarn’s copy from ${label}…`, () => deleteCopy(label), 'danger small'),
  ];
}

/**
 * The note about the user's own developer app replaces the usual one, because the copy then lies
 * in another app's folder. A provider without `usesOwnApp` counts as using the built-in app, and
 * an adapter without `where` gets no note.
 */
function whereNote({ id, where }: StorageAdapter): Child {
  if (providerOf(id)?.signIn?.usesOwnApp?.())
    return note(
      'This sign-in uses your own developer app (set under For developers), so the copy is in that app’s folder. Every device has to use the same app to share it.',
    );
  return (
    where &&
    note(
      `Zarn keeps its copy in ${where}, and nothing else of yours is touched. Your phone and computer share it when both are connected the same way.`,
    )
  );
}

/**
 * A file has no account to sign in to, only an access permission that the browser can grant again,
 * so it is dealt with first.
 */
function signInButton(adapter: StorageAdapter): HTMLElement {
  if (isFile(adapter))
    return button('Allow access again', () => run(reconnect, 'Access allowed. Up to date.'), 'primary');
  // A provider may bring its own way to sign in again. OneDrive has none, so its button calls
  // `reconnect`.
  const action = providerOf(adapter.id)?.signIn?.again ?? reconnect;
  return button('Sign in again', () => run(action, 'Signed in again. Up to date.'), 'primary');
}

async function deleteCopy(label: string): Promise<void> {
  const question = `Delete Zarn’s copy and its backups from ${label}? Everything stays on this device, and Zarn disconnects.`;
  // Asked before `run` starts, so a refusal ends here without any message.
  if (!(await ask(question))) return;
  await run(async () => {
    // The storage was unlinked while the question was open, so nothing would be deleted.
    if (!cloud.adapter) return;
    // Awaited before the toast, so that success is not announced while the deletion is still going
    // on.
    await busy('Deleting…', eraseCloudCopy());
    toast(`Zarn’s copy was deleted from ${label}. Everything is still on this device.`);
  });
}
