import '../core/ui/hooks';
import { onUse, whenIdle } from '../core/ui/load';
import { lazyOpener } from '../core/ui/secondary-action';
import { moneyGuide } from '../paperwork/slots';
import { linkBlockers } from '../sharing/slots';
import { guide } from '../tcnotes/slots';
import { startSearch } from './search/ways-in';
import { waitForCalmMoment } from './tour/calm';
import { tourActive, tourSeen } from './tour/seen';
import { loadSetupTour } from './tour/start';

/** How long the first screen must have been left alone before the set-up walkthrough covers it, in ms. */
const FIRST_TOUR_MS = 700;

const GUIDE_FAILED = 'Could not open the guide';

export function plug(): void {
  linkBlockers.add(10, () => tourActive() || !tourSeen());
  guide.add(
    10,
    lazyOpener(GUIDE_FAILED, async () => (await import('./guides/open')).openTcGuide()),
  );
  moneyGuide.add(
    10,
    lazyOpener(GUIDE_FAILED, async () => (await import('./guides/open')).openMoneyGuide()),
  );
}

export function start(): void {
  startSearch();
  startHelp();
  const first = !tourSeen();
  if (first) void startFirstTour();
  whenIdle(
    () => void import('./whats-new/after-start').then(news => news.afterStart({ first }), console.warn),
  );
}

/** Starts the set-up walkthrough at a calm moment, or not at all on this visit: it closes forms and leaves the page. */
async function startFirstTour(): Promise<void> {
  const open = await loadSetupTour();
  await waitForCalmMoment(FIRST_TOUR_MS);
  // It may have been seen in another window while this one was locked.
  if (!tourSeen()) open();
}

function startHelp(): void {
  const tutorials = onUse('the tutorials', () => import('./tutorials/open'));
  const help = (): void => void tutorials().then(its => its?.openTutorial());
  window.huvoHelp = help;
  document.getElementById('helpBtn')?.addEventListener('click', help);
}
