/** The storage sheet, opened from the menu. It shows the same panels as the Settings section of that name. */
import { sheet } from '../core/ui/sheet';
import type { SettingsTitle } from '../core/ui/settings-section';
import { drawPanels } from './settings/panels';

const TITLE: SettingsTitle = 'Storage, sync & backups';

export function openStorage(): void {
  const panels = drawPanels(TITLE);
  sheet(TITLE, panels?.content, { onClose: panels?.destroy });
}
