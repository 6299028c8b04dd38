/*
 * Registers settings panels whose module is imported only on demand.
 */
import { settingsPanels } from '../core/ui/settings-section';

export function plug(): void {
  settingsPanels.add(20, async () => (await import('./settings-panels')).panels);
}
