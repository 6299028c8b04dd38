/** Finds a moment at which a walkthrough interrupts nothing. */
import '../../core/ui/hooks';
import { isOpening } from '../../core/ui/load';

/** Whether the first page of a section is on screen, and the user has begun nothing there. */
function nothingBegun(): boolean {
  const page = document.getElementById('page');
  const section = page?.querySelector<HTMLElement>(':scope > .page-card');
  return (
    !!section &&
    // Another section may be loading.
    section.dataset.section === window.huvoPage?.() &&
    !section.querySelector('.page-head .back-btn, [data-loading]') &&
    !isOpening() &&
    // Sheets, the menu and all else that covers the page make it inert.
    !document.getElementById('app')?.inert &&
    !section.querySelector(':is(input, select, textarea):focus')
  );
}

/** Resolves once the user has begun nothing, and pressed nothing for a while. */
export async function waitForCalmMoment(ms: number): Promise<void> {
  let pressed = true;
  const press = (): void => void (pressed = true);
  addEventListener('pointerdown', press, true);
  addEventListener('keydown', press, true);
  while (pressed || !nothingBegun()) {
    pressed = false;
    await new Promise(resolve => setTimeout(resolve, ms));
  }
  removeEventListener('pointerdown', press, true);
  removeEventListener('keydown', press, true);
}
