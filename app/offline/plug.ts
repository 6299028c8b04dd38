/*
 * Ties the update code into the app in two steps. `plug` listens early for a newer build taking
 * over, and `start` shows the bar once one is ready, then begins the checks.
 */
import { plugUpdateCheck } from '../core/ui/load';
import { settingsPanels } from '../core/ui/settings-section';
import { tellShellOfLosses } from './reload';
import { showBar } from './update-bar';
import { desktop, initUpdates, onChange, updateState, watchForUpdates } from './updates';

export function plug(): void {
  watchForUpdates();
  plugUpdateCheck(() => updateState().ready);
  // Many features append the error's message to their own words, as in "Could not open the import: …".
  addEventListener('vite:preloadError', ({ payload }) => {
    if (updateState().ready) payload.message = 'Zarn has been updated. Reload it first';
  });
  settingsPanels.add(30, async () => (await import('./update-panel')).panels);
}

export function start(): void {
  const offer = (): void => {
    if (!updateState().ready) return;
    stop();
    showBar();
  };
  const stop = onChange(offer);
  // Covers a build that took over before `start` ran. It must come after `stop` is assigned,
  // because `offer` calls it.
  offer();
  if (desktop()) tellShellOfLosses();
  initUpdates();
}
