/** The tutorial of what surrounds every page: the drum, the top bar, the search and the menu. */
import { isApp } from '../../../core/native';
import { db } from '../../../core/store/database';
import '../../../core/ui/hooks';
import type { TourStep } from '../../tour/step';
import { T } from '../tutorial';

/**
 * Matches what is neither a letter nor a digit at either end of a word, in any script. The g flag
 * is needed to strip both ends: “(2nd)” becomes “2nd”. Marks inside a word stay, and a word of
 * marks alone becomes empty.
 */
const OUTER_MARKS = /^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu;

/** Returns a word that the search will find: the first one in the user's bookings, crew or equipment. */
export function searchWord(): string {
  // Only the first record of each list is looked at, and the order sets the preference: a
  // booking's title wins over a crew name. An empty list gives undefined, which counts as no
  // words.
  const names = [db.bookings[0]?.title, db.crew[0]?.name, db.gear[0]?.name];
  const words = names.flatMap(name => (name ?? '').split(/\s+/)).map(word => word.replace(OUTER_MARKS, ''));
  // Skips the words that were nothing but marks. The result is empty if no word is left.
  return words.find(Boolean) ?? '';
}

/**
 * Builds the cards anew on each call, because one of them quotes the user's records.
 */
export function aroundSteps(): TourStep[] {
  // The card “What comes back” both names this word and searches for it, so the two agree even if
  // the records change before the card is shown. If it is empty, the sentence about it is left out
  // and the search opens with an empty query.
  const query = searchWord();
  return [
    T(
      'The Rolodex',
      'Spin it to change sections: drag or swipe it, tap the arrows beside it, or use the arrow keys.',
      '.binder',
      '#rolodex',
    ),
    T(
      'The top bar',
      'The search, and ☰ for the menu. A dot on ☰ is about your cloud storage: amber while it saves or needs you, red if a save failed. With a PIN, 🔒 locks Zarn at once.',
      '.top',
    ),
    T(
      'Search everything',
      'Finds anything you keep, from any page: bookings, crew, equipment, venues, insurance, quotes, invoices, call sheets and timecode notes. On a keyboard, press “/” or Ctrl+K (⌘K on a Mac).',
      '#searchBtn',
    ),
    T(
      'What to type',
      'A name, a place, a serial number, the number of an invoice, or a word from your notes. More words narrow it down, in any order. Nothing you type is sent or saved.',
      '#searchInput',
      { search: true },
    ),
    T(
      'What comes back',
      `${query && `Here Zarn has looked for “${query}”, a word from your own records. `}Results are grouped by page, the best first. These buttons keep to one page. Tap a result to open it.`,
      '#search .search-chips',
      '#search .search-blank',
      { search: true, before: () => window.huvoSearch?.open({ show: true, query }) },
    ),
    T(
      'How syncing is going',
      'What the dot means, in words: whether your data is synced, only on this device, or needs you.',
      '#menuStatus',
      { menu: true },
    ),
    T(
      'The menu',
      `“Text size and theme” makes Zarn easier to read. “Storage, sync & backups” links your cloud storage and has your backups. ${isApp ? '' : 'Install is listed until you have installed Zarn. '}The version is at the bottom.`,
      '#menu .menu-list',
      { menu: true },
    ),
    T(
      'Tutorial for this page',
      'Explains the page you are on. Its first card has “Other pages…” for all the others.',
      '#helpBtn',
      { menu: true },
    ),
    T(
      'The running clock',
      'While you clock your hours, the time is on every page, and you can stop or take a break from here. The clock starts in the Hours box of a booking.',
      '#clockbar:not([hidden])',
    ),
  ];
}
