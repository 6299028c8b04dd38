import { h, type Child } from '../../core/base/element';
import { mailUrl, telUrl } from '../../core/base/links';

const CONTACT = /(\+?\(?\d[\d ().-]{7,}\d|[^\s@]+@[^\s@]+\.\w+)/;
const DATE = /\d{4}-\d\d-\d\d|\d\d?\.\d\d?\.\d{4}/;

/** Makes the phone numbers and e-mail addresses in a text tappable. */
export const withContactLinks = (text: string): Child[] =>
  text.split(CONTACT).map((part, index) => {
    if (index % 2 === 0) return part;
    if (part.includes('@')) return h('a', { href: mailUrl(part) }, part);
    const digits = part.replace(/\D/g, '').length;
    return digits >= 9 && digits <= 15 && !DATE.test(part) ? h('a', { href: telUrl(part) }, part) : part;
  });
