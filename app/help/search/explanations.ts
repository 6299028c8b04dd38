/** What the search panel shows in place of results. */
import { h, type Child } from '../../core/base/element';
import { button } from '../../core/ui/components';

/**
 * A heading, then whatever goes below it. These are functions and not constants, so each call
 * makes new elements: one element cannot be in two places, and the texts can include what was
 * typed.
 */
type Explanation = [heading: string, ...Child[]];

/**
 * Takes plain words only. What the user typed goes into the headings, trimmed for display.
 */
const text = (words: string, look = ''): HTMLElement => h('p', { class: look }, words);

export const nothingToSearch = (): Explanation => [
  'Nothing to search yet',
  text('Add a booking, a crew member or some equipment, and it can be found here.'),
];

/**
 * These words make promises about the search, such as which records it covers and that accents do
 * not matter, so they have to change along with it.
 */
export const howToSearch = (): Explanation => [
  'Search everything in Zarn',
  text(
    'Type a name, a place, a serial number, a quote or invoice number, or a word from your notes. Bookings, crew, equipment, venues, insurance, quotes and invoices, call sheets and timecode notes are all looked through.',
  ),
  text(
    'Several words narrow it down: every one of them must be there, in any order. Capitals and accents do not matter.',
  ),
  text(
    'Searching happens on this device. Nothing you type is sent anywhere, and nothing about it is saved.',
    'small',
  ),
  text('↑ ↓ move through the results · Enter opens one · Esc closes', 'small search-keys'),
];

/** For a page without results, while others have some. */
export const foundElsewhere = (
  page: string,
  typed: string,
  results: string,
  showAll: () => void,
): Explanation => [
  `Nothing in ${page} for “${typed.trim()}”`,
  text(`${results} on other pages.`),
  button(`Show all ${results}`, showAll),
];

/**
 * Meant for when no page has a result. If another page has some, `foundElsewhere` offers those
 * instead.
 */
export const nothingFound = (typed: string): Explanation => [
  `Nothing found for “${typed.trim()}”`,
  text(
    'Check the spelling, or try fewer words: every word typed has to be found in the same booking, person or item.',
  ),
];
