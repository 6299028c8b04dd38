import { settingsPanels } from '../core/ui/settings-section';

export function plug(): void {
  settingsPanels.add(10, async () => (await import('./security-panel')).panels);
}
