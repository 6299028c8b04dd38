/** Tells whether the heading of a group names a kind of kit, its maker, or the place where it is. */
import { standardCategory } from './category-words';
import { LONGEST, oneLine, withoutAccents } from './cell-text';
import { namesPlace } from './place-words';
import { isMaker, namesProduct } from './product-words';

export interface GroupMeaning {
  /** One of the app's categories, or ''. */
  category: string;
  /** The heading's text if it names a place, such as "Van shelf 2", or ''. */
  place: string;
  /** The heading's text if it names only a maker. It belongs to the names below it, such as "FX6". */
  make?: string;
}

export const NO_MEANING: GroupMeaning = { category: '', place: '' };

/** "Case" alone is where things are, although people also file cases under it. */
const CONTAINER = /^(?:(?:the|my) )?(?:case|bag|cage|store|rack)(?: \w{1,2})?$/i;

export function groupMeaning(heading: string): GroupMeaning {
  if (heading.length > LONGEST) return NO_MEANING;
  const text = oneLine(heading)
    .replace(/^[^\p{L}\p{N}]+|[\s:：–—-]+$|\(\d+ \p{L}+\)$/gu, '')
    .trim();
  if (isMaker(text)) return { ...NO_MEANING, make: text };
  const place = namesPlace(text.replace(/\(.*/, '')) && !isSentence(text) ? text : '';
  // "Case 2 - Lenses" and "Case 2: Lenses" name both, and "Camera bag" only a place.
  const parts = text.split(/\s[-–—/|]\s|[:(),]/).map(part => part.trim());
  if (place && parts.length > 1 && namesPlace(parts[0] ?? ''))
    return { category: parts.map(standardCategory).find(Boolean) ?? '', place };
  // What an item is doing is no place for others: "Laptop - charging at desk".
  if (place && / [-–—] /.test(text)) return { category: standardCategory(parts[0] ?? ''), place: '' };
  // Hard drives or a storeroom: the other headings tell.
  if (/^storage$/i.test(text)) return NO_MEANING;
  if (CONTAINER.test(text)) return { category: '', place };
  const whole = /^image$/i.test(text) ? 'Camera' : standardCategory(text);
  if (whole) return { category: whole, place: '' };
  return place ? { category: '', place } : { category: categoryIn(text), place };
}

/** "Clamps" and "Sony FX6" name equipment, and "Anna Smith" doesn't. */
export const namesEquipment = (text: string): boolean =>
  namesProduct(text, true) || text.split(' ').some(word => !!standardCategory(word));

/** "Can you grab this from the studio" mentions a place, but isn't its name. */
const isSentence = (text: string): boolean =>
  text
    .replace(/[(–—-].*/, '')
    .trim()
    .split(' ').length > 5;

/** Finds the kind of kit in "Camera package", "Sound dept" or "Kamera 2". Words for different kinds name none. */
function categoryIn(text: string): string {
  const found = new Set(
    withoutAccents(text)
      .split(/[^\p{L}]+/u)
      .map(standardCategory)
      .filter(category => category && category !== 'Other'),
  );
  const [category = ''] = found;
  return found.size === 1 ? category : '';
}
