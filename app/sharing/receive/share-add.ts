/** Where a shared link enters the app. Nothing is stored until the user taps the button of its preview. */
import { h } from '../../core/base/element';
import { reason } from '../../core/base/text';
import { tabSet } from '../../core/store/device';
import { readShared, type SharedDocument } from '../documents/read';
import { dialog } from './dialog';
import { PARKED_LINK_KEY } from './parked';
import { ready } from './ready';

/** Counts the links that arrived. Of several that wait, only the last is shown. */
let newest = 0;

/** Shows a link from the address once the app is ready. Rejects if its preview can't be loaded. */
export async function arrived(link: string): Promise<void> {
  const turn = ++newest;
  const read = await readShared(link).catch(reason);
  await ready();
  if (turn !== newest) return;
  const show = typeof read === 'string' ? () => showUnreadable(read) : await loadPreview(read);
  if (turn !== newest) return;
  // Removed only now, so that a reload still shows a link whose preview failed to load.
  tabSet(PARKED_LINK_KEY, null);
  show();
}

/** Loads the code for a document's preview, and returns a function that opens it. */
export async function loadPreview(snap: SharedDocument): Promise<() => void> {
  if (snap.kind === 'crew') {
    const { previewBooking } = await import('./booking-preview');
    return () => previewBooking(snap);
  }
  if (snap.kind === 'contact') {
    const { previewContact } = await import('./contact-preview');
    return () => previewContact(snap);
  }
  const { previewGear } = await import('./gear-preview');
  return () => previewGear(snap);
}

function showUnreadable(message: string): void {
  dialog('Nothing was added', [
    h('p', null, message),
    h('p', { class: 'muted small' }, 'Nothing in the link was added to Zarn.'),
  ]);
}
