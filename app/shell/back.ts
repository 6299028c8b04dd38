/**
 * The browser's Back button, and Android's, closes the top sheet or overlay, shows a walkthrough's previous card, or
 * else returns to the page that was open before. Something that is still loading then doesn't open. From the first
 * page, which is the month, it leaves the app.
 *
 * For this, the browser's history holds an entry for each level: the overlays, and the pages before the open one. An
 * entry stays when a level is closed in the app, since going back from a script could cancel a sign-in that is leaving
 * the page. The next level uses it.
 */
import { covered } from '../core/ui/cover';
import '../core/ui/hooks';
import { isOpening, stopOpening } from '../core/ui/load';
import { innerLevels, innerLevelsChanged } from '../core/ui/pages';
import type { SectionId } from '../core/ui/section';
import { leaveSheet } from '../core/ui/sheet';
import { linkInAddress } from '../sharing/receive/parked';
import { noteArrival, forgetForwardPages, goBack, goForward, pagesBefore } from './trail';

const OVERLAYS = '.sheet-back, .prompter, .ar-view, .tour';

const overlays = (): HTMLElement[] => [...document.querySelectorAll<HTMLElement>(`body > :is(${OVERLAYS})`)];
const panel = () => [window.huvoSearch, window.huvoMenu].find(hook => hook?.isOpen());

const tour = (): HTMLElement | null => document.querySelector('body > .tour');

/** Returns the section on screen if the drum is already at another one, which is loading or couldn't be loaded. */
function sectionLeftBehind(): SectionId | undefined {
  const card = document.querySelector<HTMLElement>('#page > .page-card');
  const id = card?.dataset.section as SectionId | undefined;
  return id === window.huvoPage?.() ? undefined : id;
}

const levelsIn = (overlay: HTMLElement): number => 1 + (innerLevels.get(overlay)?.count() ?? 0);
const levelsAbovePage = (): number =>
  overlays().reduce((sum, overlay) => sum + levelsIn(overlay), 0) +
  [panel(), isOpening(), sectionLeftBehind()].filter(Boolean).length;

const level = (): number => levelsAbovePage() + pagesBefore().length;

/** The level of the history entry that the browser is at. */
const entry = (): number => (history.state as { level?: number } | null)?.level ?? 0;

/** Closes the top level. A sheet in which something was typed asks first. */
async function goUp(): Promise<void> {
  // A walkthrough stays above the sheets that its cards open, and waits for what they load.
  const top = tour() ?? overlays().at(-1);
  if (isOpening() && !tour()) return stopOpening();
  const inner = top && innerLevels.get(top);
  const section = sectionLeftBehind();
  if (inner?.count()) await inner.back();
  else if (top?.matches('.sheet-back')) await leaveSheet();
  else if (top)
    top.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }));
  else if (panel()) panel()?.close();
  else if (section) await window.huvoGo?.(section);
  else await goBack();
}

/** Closes as many levels as the user has gone back. Several at once are chosen from the browser's list of pages. */
async function goUpBy(steps: number): Promise<void> {
  for (let left = steps, from = level(); left > 0 && from > 0; left--) {
    await goUp();
    // The user wants to keep what they typed.
    if (level() >= from) return;
    from = level();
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

  /** The pages that a walkthrough shows on its way were not opened by the user. */
  const settle = (): void => {
    if (!tour()) noteArrival('opened');
  };
  const addEntries = (): void => {
    timer = 0;
    if (covered()) return;
    settle();
    try {
      for (const wanted = level(); entry() < wanted;) {
        history.pushState({ level: entry() + 1 }, '');
        forgetForwardPages();
      }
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
  // The drum turns before its section has loaded.
  const drum = document.getElementById('rolodex');
  if (drum) observer.observe(drum, { attributeFilter: ['aria-selected'], subtree: true });
  innerLevelsChanged.on(levelsMayHaveChanged);

  // Following the skip link would add an entry, and Back would then only return to the same page.
  document.querySelector('a.skip')?.addEventListener('click', event => {
    event.preventDefault();
    const page = document.getElementById('page');
    page?.scrollIntoView();
    page?.focus();
  });
  // The button's own listener has already shown the page to which it leads.
  document.getElementById('page')?.addEventListener('click', ({ target }) => {
    if (target instanceof Element && target.closest('.back-btn')) noteArrival('up');
  });
  addEventListener('popstate', () => {
    const steps = last - entry();
    last = entry();
    // A shared link that arrives in this tab is a new entry too.
    if (!steps || linkInAddress()) return;
    settle();
    if (steps < 0) {
      if (!covered() && !levelsAbovePage()) void goForward().then(levelsMayHaveChanged);
    } else if (covered() || !level()) leave();
    else void goUpBy(steps).then(levelsMayHaveChanged);
  });
}
