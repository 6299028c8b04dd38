/**
 * Starts the app: passes the gates in order, then opens the last section. No data is rendered before the gates are
 * passed.
 */
import '../bookings/clock/presses';
import { running } from '../bookings/hours/clocking';
import { haptic } from '../core/native';
import { subscribe } from '../core/store/database';
import { keepData } from '../core/store/keep';
import { watchOtherWindows } from '../core/store/windows';
import '../core/ui/hooks';
import { guardKeys } from '../core/ui/key-guard';
import { watchKeyboard } from '../core/ui/keyboard';
import { guardRefusedChanges } from '../core/ui/leave-guard';
import { oneAtATime, onUse } from '../core/ui/load';
import { toast } from '../core/ui/messages';
import { applyPrefs, plugHaptic } from '../core/ui/prefs';
import { settingsPanels } from '../core/ui/settings-section';
import { showStoreFailures } from '../core/ui/store-failures';
import { startTour } from '../help/tour/start';
import { notice } from '../lock/erase';
import { ensurePin, gate } from '../lock/gate';
import { init as initLock } from '../lock/lifecycle';
import { initLockButton } from '../lock/lock-button';
import { watchBack } from './back';
import { watchErrors } from './errors';
import { startHost } from './host';
import { ignoreImeEnter } from './ime-enter';
import { initInstall } from './install';
import { plugFolders, startFolders } from './plugs';
import { SECTIONS } from './sections';
import { paintCloud } from './sync-status';
import { termsGate } from './terms';
import { ignoreWheelOnNumberInputs } from './wheel';

const element = (id: string): HTMLElement => {
  const found = document.getElementById(id);
  if (!found) throw new Error(`The page has no ${id}`);
  return found;
};

/** The side menu, fetched on the first tap. */
function wireMenu(): void {
  type Menu = typeof import('./menu');
  let menu: Menu | undefined;
  const get = onUse('the menu', () => import('./menu'));
  window.huvoMenu = {
    open: async options => {
      menu = await get();
      menu?.openMenu(options);
    },
    close: () => menu?.closeMenu(),
    isOpen: () => menu?.isOpen() ?? false,
  };
  element('menuBtn').addEventListener('click', () => void window.huvoMenu?.open());
}

function wireDisplaySettings(): void {
  const get = onUse('the display settings', () => import('./settings/display-panel'));
  element('displayBtn').addEventListener(
    'click',
    () => void get().then(panel => panel?.openDisplaySettings(() => void startTour())),
  );
}

function wireStorage(): void {
  const get = onUse(
    'the backups',
    async () => (await Promise.all([import('./storage'), settingsPanels.load()]))[0],
  );
  const open = (): void => void get().then(storage => storage?.openStorage());
  element('cloudBtn').addEventListener('click', open);
  // Delegate the click, because the status block is replaced whenever it becomes or stops being a button.
  element('menu').addEventListener('click', event => {
    if ((event.target as Element).closest('button#menuStatus')) open();
  });
}

/** Shows the clock strip, which is fetched once a clock runs. It hides itself when the clock stops. */
async function wireClock(): Promise<void> {
  const show = oneAtATime(async () => {
    if (!running()) return;
    try {
      const { initClockBar } = await import('../bookings/clock/clock-strip');
      stop();
      initClockBar(element('clockbar'));
    } catch (failure) {
      // The next change tries again.
      console.warn(failure);
    }
  });
  const stop = subscribe(() => void show());
  await show();
}

/** Saves a backup file for a user who wants their data before agreeing to changed terms. */
const saveBackup = async (): Promise<void> => (await import('../backups/backup')).exportFile();
const saveDamaged = async (): Promise<void> => (await import('../backups/damaged-copy')).saveDamaged();

async function start(): Promise<void> {
  watchErrors();
  showStoreFailures();
  guardRefusedChanges();
  applyPrefs();
  plugHaptic(haptic);
  plugFolders();
  watchOtherWindows();
  ignoreWheelOnNumberInputs();
  ignoreImeEnter();
  guardKeys();
  watchKeyboard();
  await gate();
  initLock();
  await termsGate({ saveBackup, saveDamaged });
  await ensurePin();

  const note = notice();
  if (note) setTimeout(() => toast(note), 500);
  // Firefox 115 to 120 runs the app, but ignores all styles with `:has()`.
  if (!CSS.supports('selector(:has(*))'))
    toast(
      'This browser is too old for Zarn, and shows some pages wrongly. Update it, or open Zarn on another device.',
    );
  initLockButton(element('lockBtn'));
  wireMenu();
  wireDisplaySettings();
  wireStorage();
  initInstall(element('installBtn'));
  // If a clock runs already, wait for its strip, or the page would jump when it appears. Don't wait long: on a poor
  // connection, a request can go unanswered for minutes.
  await Promise.race([wireClock(), new Promise(resolve => setTimeout(resolve, 1000))]);
  startHost({ page: element('page'), bar: element('rolodex'), sections: SECTIONS, onNotice: paintCloud });
  paintCloud();
  watchBack();
  startFolders();
  keepData();
}

void start();
