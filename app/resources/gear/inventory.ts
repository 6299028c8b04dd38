/** The equipment as its section lists it: what is shown, in which order, and what it comes to. */
import { compare } from '../../core/base/text';
import type { GearItem } from '../../core/store/model';
import { catOf } from './categories';

export interface GearFilter {
  /** The category and the place shown. Empty for all of them. */
  category: string;
  place: string;
}

export const placeOf = ({ location }: GearItem): string => (location ?? '').trim();

export const placesIn = (gear: readonly GearItem[]): string[] =>
  [...new Set(gear.map(placeOf).filter(Boolean))].sort(compare);

export const categoriesIn = (gear: readonly GearItem[]): string[] => [...new Set(gear.map(catOf))].sort();

/**
 * The filter without what can't be chosen any more. With one category alone there is nothing to choose from, and a
 * filter that nobody sees would hide every item for good.
 */
export function heldFilter(gear: readonly GearItem[], { category, place }: GearFilter): GearFilter {
  const categories = categoriesIn(gear);
  return {
    category: categories.length > 1 && categories.includes(category) ? category : '',
    place: placesIn(gear).includes(place) ? place : '',
  };
}

export const passes = (item: GearItem, { category, place }: GearFilter): boolean =>
  (!category || catOf(item) === category) && (!place || placeOf(item) === place);

/** Category by category, then by name. */
export const inOrder = (gear: readonly GearItem[]): GearItem[] =>
  gear
    .map(item => ({ item, category: catOf(item) }))
    .sort((a, b) => compare(a.category, b.category) || compare(a.item.name ?? '', b.item.name ?? ''))
    .map(({ item }) => item);
