/** Filtering and sorting for the equipment list. */
import { compare } from '../../core/base/text';
import type { GearItem } from '../../core/store/model';
import { catOf } from './categories';

export interface GearFilter {
  /** The selected category and location. An empty string means all. */
  category: string;
  place: string;
}

export const placeOf = ({ location }: GearItem): string => (location ?? '').trim();

export const placesIn = (gear: readonly GearItem[]): string[] =>
  [...new Set(gear.map(placeOf).filter(Boolean))].sort(compare);

export const categoriesIn = (gear: readonly GearItem[]): string[] => [...new Set(gear.map(catOf))].sort();

/**
 * Resets the parts of a filter that can no longer be selected. With only one category the chips are hidden, so the user
 * couldn't clear a leftover filter.
 */
export function selectableFilter(gear: readonly GearItem[], { category, place }: GearFilter): GearFilter {
  const categories = categoriesIn(gear);
  return {
    category: categories.length > 1 && categories.includes(category) ? category : '',
    place: placesIn(gear).includes(place) ? place : '',
  };
}

export const passesFilter = (item: GearItem, { category, place }: GearFilter): boolean =>
  (!category || catOf(item) === category) && (!place || placeOf(item) === place);

/** Sorts items by category, then by name. */
export const sortedByCategory = (gear: readonly GearItem[]): GearItem[] =>
  gear
    .map(item => ({ item, category: catOf(item) }))
    .sort((a, b) => compare(a.category, b.category) || compare(a.item.name ?? '', b.item.name ?? ''))
    .map(({ item }) => item);
