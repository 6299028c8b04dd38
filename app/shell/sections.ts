/**
 * The sections, in the order of the drum. Bookings is part of the first download, and the others load on first use.
 */
import { bookings } from '../bookings/section';
import type { Section, SectionId } from '../core/ui/section';
import { settingsPanels } from '../core/ui/settings-section';
import { contactSharing } from '../resources/slots';

/**
 * Label and icon are at hand before the section's code is. `load` may return the section itself or
 * a promise, so a caller has to await it.
 */
export interface SectionEntry {
  id: SectionId;
  label: string;
  icon: string;
  load: () => Section | Promise<Section>;
}

export const SECTIONS: SectionEntry[] = [
  { id: 'bookings', label: 'Bookings', icon: '📅', load: () => bookings },
  {
    id: 'crew',
    label: 'Crew',
    icon: '👥',
    load: async () => (await import('../resources/crew/section')).crew,
  },
  {
    id: 'gear',
    label: 'Equipment',
    icon: '🎥',
    load: async () => (await import('../resources/gear/section')).gear,
  },
  {
    id: 'venues',
    label: 'Venues',
    icon: '📍',
    load: async () => (await import('../resources/venues/section')).venues,
  },
  {
    id: 'insurance',
    label: 'Insurance',
    icon: '🛡️',
    load: async () => (await import('../resources/insurance/section')).insurance,
  },
  {
    id: 'me',
    label: 'Me',
    icon: '🪪',
    // The section and the slot it uses load side by side, and both must be ready before the
    // section is handed over. `[0]` takes the section's module, and the slot's own result isn't
    // needed here.
    load: async () => (await Promise.all([import('../resources/me/section'), contactSharing.load()]))[0].me,
  },
  {
    id: 'field',
    label: 'Field',
    icon: '☀️',
    load: async () => (await import('../field/section')).field,
  },
  {
    id: 'tcnotes',
    label: 'TC Notes',
    icon: '⏱️',
    load: async () => (await import('../tcnotes/section')).tcnotes,
  },
  {
    id: 'settings',
    label: 'Settings',
    icon: '⚙️',
    // `drawPanels` reads the entries of `settingsPanels` synchronously, so Settings must not be
    // drawn until they have loaded. A failure of either load rejects the whole promise.
    load: async () => (await Promise.all([import('./settings/section'), settingsPanels.load()]))[0].settings,
  },
];
