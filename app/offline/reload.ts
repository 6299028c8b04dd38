import { unsavedReason } from '../core/store/database';
import { pageLocation } from '../core/store/device';
import { ask } from '../core/ui/messages';

type Box = HTMLInputElement | HTMLTextAreaElement;

/** `:read-write` leaves out check boxes, buttons and the like, and inputs that are disabled or read-only. */
const TYPED = ':is(input, textarea):read-write';

function wouldLose(): boolean {
  const boxes = document.querySelectorAll<Box>(`#page [data-draft]${TYPED}, .sheet ${TYPED}`);
  return (
    !!unsavedReason() ||
    document.body.hasAttribute('data-draft-held') ||
    !!document.querySelector('.sheet form') ||
    // A half-typed date has no value.
    [...boxes].some(({ value, validity }) => value || validity.badInput)
  );
}

/** Lets the desktop shell ask before it restarts. */
export function tellShellOfLosses(): void {
  window.huvoWouldLose = wouldLose;
}

/** Reloads the page. Asks first if that would lose typed text or changes that could not be stored. */
export async function reloadNow(): Promise<void> {
  if (!wouldLose() || (await ask('Reload now? Anything typed and not saved will be lost.')))
    pageLocation.reloadIn(0);
}
