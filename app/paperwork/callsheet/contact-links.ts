import { h, type Child } from '../../core/base/element';
import { mailUrl, telUrl } from '../../core/base/links';
import { withLatinDigits } from '../../core/base/text';

/** The repeats are capped, and an address begins only after a separator, or long runs of letters take minutes. */
const CONTACT = /(\+?\(?\d[\d ().-]{7,60}\d|(?<![^\s@(<,:;/])[^\s@(<,:;/]{1,64}@[^\s@]{1,255}\.\w+)/;
/** The most digits that a phone number can have, with its country code. */
const LONGEST_NUMBER = 15;
/** Dates and map coordinates can have as many digits as a phone number. */
const OTHER_FIGURES = /\d{4}-\d\d-\d\d|\d\d?\.\d\d?\.\d{4}|\b\d{1,3}\.\d{5,}/;

/** Makes the phone numbers and e-mail addresses in a text tappable. A text without any is returned as it is. */
export function withContactLinks(text: string): Child {
  const parts = text.split(CONTACT);
  // Every second part is a match.
  return parts.length > 1 ? parts.map((part, index) => (index % 2 ? contactLink(part) : part)) : text;
}

const digitsIn = (text: string): number => withLatinDigits(text).replace(/\D/g, '').length;

/** Whether a text from a phone field can be dialled as a whole. It may be a short number, or two numbers. */
export const holdsOneNumber = (text: string): boolean =>
  digitsIn(text) >= 3 && digitsIn(text) <= LONGEST_NUMBER;

/** Within a text in Arabic or Hebrew, a number without a direction of its own reads backwards: "4567 123 50 971+". */
function contactLink(text: string): Child {
  if (text.includes('@')) return h('a', { href: mailUrl(text), dir: 'ltr' }, text);
  return digitsIn(text) >= 9 && digitsIn(text) <= LONGEST_NUMBER && !OTHER_FIGURES.test(text)
    ? h('a', { href: telUrl(text), dir: 'ltr' }, text)
    : text;
}
