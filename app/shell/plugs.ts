/** Connects the folders. Each has a `plug.ts` that holds only labels and lazy loaders, since it is part of the first screen. */
import { settingsPanels } from '../core/ui/settings-section';

interface Plug {
  /** Fills slots and registers listeners. Runs before the lock and the terms, so it must not show or sync anything. */
  plug?(): void;
  /** Starts background work and reminders. Runs once the gates are passed and the first section is shown. */
  start?(): void;
}

const PLUGS = Object.values(import.meta.glob<Plug>('../*/plug.ts', { eager: true }));

export function plugFolders(): void {
  settingsPanels.add(20, async () => (await import('./settings-panels')).panels);
  for (const folder of PLUGS) folder.plug?.();
}

export function startFolders(): void {
  for (const folder of PLUGS) folder.start?.();
}
