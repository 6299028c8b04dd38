/**
 * The pages that the user came through, and how far each was scrolled, so that Back returns to them. They are only kept
 * in memory: after a reload, Back leads to the month.
 */
import { go } from '../bookings/navigation';
import '../core/ui/hooks';
import { leavingPage, type PageState } from '../core/ui/pages';
import type { SectionId } from '../core/ui/section';
import { dropDoubleClick } from '../core/ui/tap-guard';
import { returnToSpot, currentSpot, type PageSpot } from './page-spot';

interface Page extends PageState {
  section: SectionId;
}

/** How the user came to a page: "turned" by the drum, "up" by the page's own back button, "opened" in any other way. */
type Way = 'opened' | 'turned' | 'up' | 'back' | 'forward';

/** A section that the drum leaves again within this many ms was only passed on the way to another one. */
const PASSING_MS = 1000;

let pageElement: HTMLElement;
let openPage: () => Page;

/** The pages before the open one, oldest first. Some may have been deleted. */
let before: Page[] = [];
/** The pages that Back has left since another one was opened, for the browser's Forward. */
let after: Page[] = [];
/** The page that the user has left for one that isn't settled yet. Pages shown in between don't count. */
let pageLeft: Page | null = null;
let turnedAt = -Infinity;
const spots = new Map<string, PageSpot>();

/** Starts the trail at the month, from which Back leaves the app. */
export function startTrail(page: HTMLElement, current: () => Page): void {
  pageElement = page;
  openPage = current;
  before = [
    { section: 'bookings', key: 'bookings month', exists: () => true, open: () => go({ view: 'month' }) },
  ];
  after = [];
  pageLeft = null;
}

leavingPage.on(() => {
  if (pageLeft) return;
  pageLeft = openPage();
  spots.set(pageLeft.key, currentSpot(pageElement));
});

/** Returns the pages to which Back leads, the next one last. */
export function pagesBefore(): Page[] {
  const { key } = openPage();
  const pages = before.filter(page => page.exists());
  while (pages.at(-1)?.key === key) pages.pop();
  return pages;
}

/**
 * Notes that the user has come to another page, if one was left.
 * @param rest the pages to which Back leads from now on, if Back was used
 */
export function noteArrival(way: Way, rest: Page[] = []): void {
  const page = openPage();
  const from = pageLeft;
  pageLeft = null;
  if (!from || from.key === page.key) return;

  const now = performance.now();
  const passed = way === 'turned' && now - turnedAt < PASSING_MS;
  turnedAt = way === 'turned' ? now : -Infinity;
  if (way === 'back') after.push(from);
  else if (way !== 'forward') after = [];
  if (way === 'back') before = rest;
  else if (way === 'up') {
    // The button at the top leaves its page for good. If Back returned there, the two pages would lead to each other
    // for ever.
    if (before.at(-1)?.key === page.key) before.pop();
  } else if (!passed) {
    // Keep each page once. Only the first stays where it is, because Back leaves the app from there.
    before = before.filter(({ key }, at) => key !== from.key || (at === 0 && before.length > 1));
    before.push(from);
  }

  const spot = spots.get(page.key);
  if (way === 'opened' || !spot) return;
  // Scrolling back would move the drum, which the user is using. Don't do that for a page that was hardly scrolled.
  if (way === 'turned' && spot.y <= pageElement.offsetTop) return;
  returnToSpot(pageElement, spot);
  // Scrolling has moved the drum, so the second tap of a double tap would hit something else.
  if (way === 'turned') dropDoubleClick();
}

async function reopen(page: Page, way: Way, rest?: Page[]): Promise<void> {
  // Text that is saved when its input is left must not be lost with the page.
  if (document.activeElement?.matches('input, textarea')) (document.activeElement as HTMLElement).blur();
  page.open();
  await window.huvoGo?.(page.section);
  noteArrival(way, rest);
}

/** Returns to the page that was open before. */
export async function goBack(): Promise<void> {
  const page = pagesBefore().at(-1);
  // Don't look for the page once it is open: if it was deleted meanwhile, another one is shown in its place.
  if (page) await reopen(page, 'back', before.slice(0, before.indexOf(page)));
}

/** Forgets the pages for Forward. */
export const forgetForwardPages = (): void => void (after = []);

/** Opens the page again that Back has left last. */
export async function goForward(): Promise<void> {
  let page = after.pop();
  while (page && !page.exists()) page = after.pop();
  if (page) await reopen(page, 'forward');
}
