import { h, type Child } from '../../core/base/element';
import { mailUrl, telUrl } from '../../core/base/links';

const CONTACT = /(\+?\(?\d[\d ().-]{7,}\d|[^\s@(<]+@[^\s@]+\.\w+)/;
const DATE = /\d{4}-\d\d-\d\d|\d\d?\.\d\d?\.\d{4}/;

/** Makes the phone numbers and e-mail addresses in a text tappable. A text without any is returned as it is. */
export function withContactLinks(text: string): Child {
  const parts = text.split(CONTACT);
  // Every second part is a match.
  return parts.length > 1 ? parts.map((part, index) => (index % 2 ? contactLink(part) : part)) : text;
}

/** Within a text in Arabic or Hebrew, a number without a direction of its own reads backwards: "4567 123 50 971+". */
function contactLink(text: string): Child {
  if (text.includes('@')) return h('a', { href: mailUrl(text), dir: 'ltr' }, text);
  const digits = text.replace(/\D/g, '').length;
  return digits >= 9 && digits <= 15 && !DATE.test(text)
    ? h('a', { href: telUrl(text), dir: 'ltr' }, text)
    : text;
}
