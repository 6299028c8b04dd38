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

/** A panel with listeners. Its host calls `destroy` when it removes the panel. */
export interface LivePanel {
  el: HTMLElement;
  destroy: () => void;
}

export interface SettingsPanel {
  /** The Settings section that contains the panel. A section without panels isn't shown. */
  title: SettingsTitle;
  /** A subheading, for sections that have several panels. */
  heading?: string;
  /** Returns the short status shown beside the section's title. */
  state?: () => string;
  /** Called after every data change. Returns null if the panel doesn't apply to this device. */
  draw: () => HTMLElement | LivePanel | null;
}

/** Each folder adds its panels. The order counts only among panels with the same title. Where it doesn't matter, use 20. */
export const settingsPanels = lazySlot<SettingsPanel[]>();

/** Expands a section or group on the rendered Settings page, and its parent group. */
export function reveal(title: string): HTMLDetailsElement | null {
  const found = document.querySelector<HTMLDetailsElement>(`#page details[data-s="${CSS.escape(title)}"]`);
  const group = found?.parentElement?.closest<HTMLDetailsElement>('.settings-group');
  for (const fold of [group, found]) if (fold) fold.open = true;
  return found;
}

/** Opens Settings and expands a section. Returns false if there is no such section. */
export async function openSettingsSection(title: string): Promise<boolean> {
  await window.huvoGo?.('settings');
  const found = reveal(title);
  if (!found) return false;
  window.huvoShowNav?.(true);
  found.scrollIntoView({ behavior: 'instant' });
  // The control that led here no longer exists, so move the focus.
  found.querySelector('summary')?.focus({ preventScroll: true });
  return true;
}

/** Returns a project template's card, if Settings is open. */
export const templateCard = (id: string): HTMLElement | null =>
  document.querySelector(`#page [data-s="Project templates"] [data-id="${CSS.escape(id)}"]`);
