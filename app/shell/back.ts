/**
 * The browser's Back button, and Android's, goes up one level inside the app: it closes the top sheet or overlay, shows a
 * walkthrough's previous card, or else presses the page's own back button. Something that is still loading then doesn't
 * open. Another section's first page leads to Bookings, and only from the month does it leave the app.
 *
 * For this, the browser's history holds an entry for each level, added as the user goes down. An entry stays when a level is
 * closed in the app, since going back from a script could cancel a sign-in that is leaving the page. The next level uses it.
 */
import { here } from '../bookings/navigation';
import { covered } from '../core/ui/cover';
import '../core/ui/hooks';
import { isOpening, stopOpening } from '../core/ui/load';
import { leaveSheet } from '../core/ui/sheet';
import { cardsBehind, cardShown, previousCard } from '../help/tour/run';
import { linkInAddress } from '../sharing/receive/parked';

const OVERLAYS = '.sheet-back, .prompter, .ar-view, .tour';
const BACK = '#page .page-head .back-btn';

const overlays = (): HTMLElement[] => [...document.querySelectorAll<HTMLElement>(`body > :is(${OVERLAYS})`)];
const panel = () => [window.huvoSearch, window.huvoMenu].find(hook => hook?.isOpen());

function pageLevel(): number {
  const below = !!document.querySelector(BACK);
  if (window.huvoPage?.() !== 'bookings') return below ? 2 : 1;
  if (!below) return 0;
  return here.view === 'day' ? 1 : here.view === 'booking' ? 2 : 3;
}

const level = (): number =>
  overlays().length + cardsBehind() + (panel() ? 1 : 0) + (isOpening() ? 1 : 0) + pageLevel();

/** The level of the history entry that the browser is at. */
const entry = (): number => (history.state as { level?: number } | null)?.level ?? 0;

/** Closes the top level. A sheet in which something was typed asks first. */
async function goUp(): Promise<void> {
  if (isOpening()) return stopOpening();
  // A walkthrough stays above the sheets that its cards open.
  const top = document.querySelector('body > .tour') ?? overlays().at(-1);
  if (top?.matches('.sheet-back')) await leaveSheet();
  else if (cardsBehind()) await previousCard();
  else if (top)
    top.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }));
  else if (panel()) panel()?.close();
  else {
    const back = document.querySelector<HTMLElement>(BACK);
    if (back) back.click();
    else await window.huvoGo?.('bookings');
  }
}

/** The level of the history entry that was current last. An entry with a lower level was reached by going back. */
let last = 0;

/** Goes back to the page before the app, past the history entries that no level uses any more. */
function leave(): void {
  const unused = entry();
  last = 0;
  history.go(-unused - 1);
  if (!unused) return;
  // An installed app has no page before it, so it stays open. Go to its first entry then: there, the next press closes
  // the app.
  const stayed = setTimeout(() => history.go(-unused), 200);
  addEventListener('pagehide', () => clearTimeout(stayed), { once: true });
}

export function watchBack(): void {
  last = entry();
  let timer = 0;

  const addEntries = (): void => {
    timer = 0;
    if (covered()) return;
    try {
      for (const wanted = level(); entry() < wanted;) history.pushState({ level: entry() + 1 }, '');
    } catch {
      // Safari allows only 100 entries in 30 seconds.
    }
    last = entry();
  };
  const levelsMayHaveChanged = (): void => void (timer ||= window.setTimeout(addEntries, 50));

  // Redrawn pages have their scroll position restored by the app itself.
  history.scrollRestoration = 'manual';
  const observer = new MutationObserver(levelsMayHaveChanged);
  observer.observe(document.body, { childList: true, attributeFilter: ['class'] });
  observer.observe(document.getElementById('page') ?? document.body, { childList: true, subtree: true });
  cardShown.on(levelsMayHaveChanged);

  // Following the skip link would add an entry, and Back would then only return to the same page.
  document.querySelector('a.skip')?.addEventListener('click', event => {
    event.preventDefault();
    const page = document.getElementById('page');
    page?.scrollIntoView();
    page?.focus();
  });
  addEventListener('popstate', () => {
    const back = entry() < last;
    last = entry();
    // A shared link that arrives in this tab is a new entry too.
    if (!back || linkInAddress()) return;
    if (covered() || !level()) leave();
    else void goUp().then(levelsMayHaveChanged);
  });
}
