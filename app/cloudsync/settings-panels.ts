import { cloud } from '../core/store/cloud';
import type { SettingsPanel } from '../core/ui/settings-section';
import { storagePanel } from './panel/panel';
import { statusWord } from './panel/wording';

export const panels: SettingsPanel[] = [
  { title: 'Storage, sync & backups', state: () => (cloud.adapter ? statusWord() : ''), draw: storagePanel },
];
