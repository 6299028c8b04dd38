/** The slot for Settings panels, and the way to open one of its sections from elsewhere in the app. */
import { lazySlot } from '../base/slot';
import './hooks';

export type SettingsTitle =
  | 'Display & accessibility'
  | 'Profile'
  | 'About Zarn'
  | 'Project templates'
  | 'Workflow templates'
  | 'Quotes & invoices'
  | 'Hours & breaks'
  | 'Storage, sync & backups'
  | 'Security'
  | 'Calendar & email'
  | 'Field tool defaults'
  | 'Install';

/** A panel that listens to something for as long as it is on the page. */
export interface LivePanel {
  el: HTMLElement;
  destroy: () => void;
}

export interface SettingsPanel {
  /** The section it stands in. A section without a panel isn't shown. */
  title: SettingsTitle;
  /** For a section of several panels. */
  heading?: string;
  /** How things stand, in a few words beside the section's title. */
  state?: () => string;
  /** Drawn anew after every change of the data. Gives nothing where this device has no use for it. */
  draw: () => HTMLElement | LivePanel | null;
}

/** Each folder adds its panels. The order counts only among panels with the same title; the default is 20. */
export const settingsPanels = lazySlot<SettingsPanel[]>();

/** Opens a section, or a group, of the Settings page that is drawn already, with the group around it. */
export function reveal(title: string): HTMLDetailsElement | null {
  const found = document.querySelector<HTMLDetailsElement>(`#page details[data-s="${CSS.escape(title)}"]`);
  const group = found?.parentElement?.closest<HTMLDetailsElement>('.settings-group');
  for (const fold of [group, found]) if (fold) fold.open = true;
  return found;
}

/** Turns to Settings and opens a section there. Gives whether it is open now. */
export async function openSettingsSection(title: string): Promise<boolean> {
  await window.huvoGo?.('settings');
  const found = reveal(title);
  if (!found) return false;
  window.huvoShowNav?.(true);
  found.scrollIntoView({ behavior: 'instant' });
  // Whatever was pressed to come here is gone.
  found.querySelector('summary')?.focus({ preventScroll: true });
  return true;
}

/** The card of a project template, while its section is on the page. */
export const templateCard = (id: string): HTMLElement | null =>
  document.querySelector(`#page [data-s="Project templates"] [data-id="${CSS.escape(id)}"]`);
