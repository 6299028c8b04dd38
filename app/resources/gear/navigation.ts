/** The Equipment page's tab, search and filter, and the way to show items from elsewhere in the app. */
import { searchList } from '../../core/ui/search-list';
import { showCards } from '../show-cards';
import type { GearFilter } from './inventory';

type GearView = 'items' | 'kits';

const EVERYTHING: GearFilter = { category: '', place: '' };

export const search = searchList({
  label: 'Search equipment',
  placeholder: 'Search kit, serial or place…',
  above: 5,
});
export const shown: { view: GearView; filter: GearFilter } = { view: 'items', filter: EVERYTHING };

/** Selects a tab, and clears the search and the filter for the next render. */
export function showAll(view: GearView = 'items'): void {
  search.clear();
  Object.assign(shown, { view, filter: EVERYTHING });
}

/** Opens Equipment and outlines these items, whatever the list was narrowed to. `drawn` is as in `showCards`. */
export function showItems(ids: string[] = [], options?: { drawn?: boolean }): Promise<void> {
  showAll();
  return showCards('gear', ids, options);
}
