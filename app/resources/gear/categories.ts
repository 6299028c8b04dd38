/**
 * The standard equipment categories. An item's category is free text, and is normalised to one of these if possible.
 */
import type { GearItem } from '../../core/store/model';

export const CATEGORIES = [
  'Camera',
  'Lens',
  'Lighting',
  'Audio',
  'Support',
  'Grip',
  'Drone',
  'Monitoring',
  'Power',
  'Media',
  'Accessories',
  'Other',
];

const WRITTEN = new Map(
  CATEGORIES.flatMap(category =>
    ['', 's', 'es'].map(ending => [category.toLowerCase() + ending, category] as const),
  ),
);

/** Normalises the case and plural of a standard category ("LENS", "lenses"). Any other text is only trimmed. */
export function tidyCategory(text: string | null | undefined): string {
  const typed = (text ?? '').trim();
  return WRITTEN.get(typed.toLowerCase()) ?? typed;
}

/** Returns the category that an item is grouped under. */
export const catOf = (item: GearItem): string => tidyCategory(item.category) || 'Other';
