/** The Crew list's search and filter, and the way to show a person from elsewhere in the app. */
import { searchList } from '../../core/ui/search-list';
import { showCards } from '../show-cards';
import type { CrewFilter } from './groups';

export const search = searchList({ label: 'Search crew', above: 3 });
export const shown: { filter: CrewFilter } = { filter: { role: '', only: '' } };

/** Clears the search and the filter for the next render. */
export function showAll(): void {
  search.clear();
  shown.filter = { role: '', only: '' };
}

/** Opens Crew and scrolls to one person, whatever the list was narrowed to. */
export function showPerson(id: string): Promise<void> {
  showAll();
  return showCards('crew', [id]);
}
