/** The sheet behind the menu's storage row and its status block: what Settings has under the same title. */
import { sheet } from '../core/ui/sheet';
import type { SettingsTitle } from '../core/ui/settings-section';
import { panelsOf } from './settings/panels';

const TITLE: SettingsTitle = 'Storage, sync & backups';

export function openStorage(): void {
  const panels = panelsOf(TITLE);
  sheet(TITLE, panels?.content, { onClose: panels?.destroy });
}
