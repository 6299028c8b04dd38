/** Links that name a place in the app within a sentence, and lead there. */
import { h } from '../base/element';
import './hooks';
import type { SectionId } from './section';
import { openSettingsSection, type SettingsTitle } from './settings-section';
import { leaveSheet, sheetOpen } from './sheet';

const SETTINGS = {
  Profile: 'Settings → General → Profile',
  'Hours & breaks': 'Settings → Work & billing → Hours & breaks',
  'Project templates': 'Settings → Work & billing → Project templates',
  'Quotes & invoices': 'Settings → Work & billing → Quotes & invoices',
  'Storage, sync & backups': 'Settings → Storage, sync & backups',
} satisfies Partial<Record<SettingsTitle, string>>;

/** Closes the open sheets first. Stays if the user wants to keep what they typed in one. */
const link = (words: string, go: () => unknown): HTMLElement =>
  h(
    'a',
    {
      href: '#',
      onclick: async event => {
        event.preventDefault();
        while (sheetOpen()) if (!(await leaveSheet())) return;
        await go();
      },
    },
    words,
  );

export const settingsLink = (title: keyof typeof SETTINGS, words: string = SETTINGS[title]): HTMLElement =>
  link(words, () => openSettingsSection(title));

export const sectionLink = (id: SectionId, words: string): HTMLElement =>
  link(words, () => window.huvoGo?.(id));
