/** The sheet behind the menu's storage row and its status block. */
import { h } from '../core/base/element';
import { backupPanel } from '../core/ui/backup-panel';
import { sheet } from '../core/ui/sheet';

export function openStorage(): void {
  sheet('Storage, sync & backups', [h('h3', null, 'Backups'), backupPanel()]);
}
