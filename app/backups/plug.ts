import { settingsPanels } from '../core/ui/settings-section';

export function plug(): void {
  settingsPanels.add(20, async () => (await import('./settings-panels')).panels);
}

export function start(): void {
  // If the reminder can't be fetched now, it is shown at a later start.
  import('./backup-health').then(({ nudgeIfStale }) => nudgeIfStale(), console.warn);
}
