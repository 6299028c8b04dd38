import { wasUnreadable } from '../core/store/disk';
import { onUse } from '../core/ui/load';
import { settingsPanels } from '../core/ui/settings-section';
import { lossWarning } from '../lock/vault';

const loadDamagedCopy = onUse('the notice about damaged data', () => import('./damaged-copy'));

const loadLostData = onUse('the notice about lost data', () => import('./lost-data'));

export function plug(): void {
  settingsPanels.add(0, async () => (await import('./settings-panels')).warningPanels);
  settingsPanels.add(20, async () => (await import('./settings-panels')).panels);
}

export function start(): void {
  if (wasUnreadable()) void loadDamagedCopy().then(module => module?.tellUnreadable());
  if (lossWarning()) void loadLostData().then(module => module?.tellLostData(lossWarning()));
  // If the reminder can't be fetched now, it is shown at a later start.
  import('./backup-health').then(({ nudgeIfStale }) => nudgeIfStale(), console.warn);
}
