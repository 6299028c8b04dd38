import { unstopped } from './base/text';
import { health } from './store/backup-health';
import { backupPanel } from './ui/backup-panel';
import { displayPanel } from './ui/display-panel';
import { themeSummary } from './ui/prefs';
import type { SettingsPanel } from './ui/settings-section';

export const panels: SettingsPanel[] = [
  { title: 'Display & accessibility', state: themeSummary, draw: displayPanel },
  {
    title: 'Storage, sync & backups',
    heading: 'Backups',
    state: () => (health().level === 'none' ? 'Only on this device' : unstopped(health().text)),
    draw: backupPanel,
  },
];
