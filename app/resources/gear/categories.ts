/** What kind of equipment an item is. The category stays free text; this files it. */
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

/** A listed category however it was typed ("LENS", "lenses"), or any other text as it is. */
export function tidyCategory(text: string | null | undefined): string {
  const typed = (text ?? '').trim();
  return WRITTEN.get(typed.toLowerCase()) ?? typed;
}

/** The category that an item is filed under. */
export const catOf = (item: GearItem): string => tidyCategory(item.category) || 'Other';
