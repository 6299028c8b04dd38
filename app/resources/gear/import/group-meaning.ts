/** Tells whether the heading of a group names a kind of kit or the place where the kit is. */
import { standardCategory } from './category-words';
import { LONGEST, oneLine, plainLetters } from './cell-text';
import { placeIn } from './place-words';

export interface Meaning {
  /** One of the app's categories, or ''. */
  category: string;
  /** The heading's text if it names a place, such as "Van shelf 2", or ''. */
  place: string;
}

export const NO_MEANING: Meaning = { category: '', place: '' };

/** "Case" alone is where things are, although people also file cases under it. */
const CONTAINER = /^(?:(?:the|my) )?(?:case|bag|storage|store|rack)(?: \w{1,2})?$/i;

export function groupMeaning(heading: string): Meaning {
  if (heading.length > LONGEST) return NO_MEANING;
  const text = oneLine(heading).replace(/^[^\p{L}\p{N}]+|[\s:：–—-]+$/gu, '');
  const whole = CONTAINER.test(text) ? '' : /^image$/i.test(text) ? 'Camera' : standardCategory(text);
  if (whole) return { category: whole, place: '' };
  const place = placeIn(text.replace(/\(.*/, '')) ? text : '';
  if (!place) return { category: categoryIn(text), place };
  // "Case 2 - Lenses" names both, and "Camera bag" only a place.
  const parts = text.split(/\s[-–—/|]\s|[:(),]/).map(part => part.trim());
  return { category: parts.length > 1 ? (parts.map(standardCategory).find(Boolean) ?? '') : '', place };
}

/** Finds the kind of kit in "Camera package", "Sound dept" or "Kamera 2". Words for different kinds name none. */
function categoryIn(text: string): string {
  const found = new Set(
    plainLetters(text)
      .split(/[^\p{L}]+/u)
      .map(standardCategory)
      .filter(category => category && category !== 'Other'),
  );
  const [category = ''] = found;
  return found.size === 1 ? category : '';
}
