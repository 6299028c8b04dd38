import { withoutFullStop } from '../core/base/text';
import { health } from './backup-health';
import { backupPanel } from './backup-panel';
import type { SettingsPanel } from '../core/ui/settings-section';
import { unsavedPanel } from './unsaved-panel';

export const warningPanels: SettingsPanel[] = [{ title: 'Storage, sync & backups', draw: unsavedPanel }];

export const panels: SettingsPanel[] = [
  {
    title: 'Storage, sync & backups',
    heading: 'Backups',
    state: () => (health().level === 'none' ? 'Only on this device' : withoutFullStop(health().text)),
    draw: backupPanel,
  },
];
