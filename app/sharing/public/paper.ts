/** Building blocks of the document on a public page. */
import { h, nodes, type Child } from '../../core/base/element';
import { facts } from '../../core/base/facts';
import { mailUrl, telUrl } from '../../core/base/links';
import { groupBy } from '../../core/base/text';

/** Renders a section with a heading, or returns null if there is no content. */
export function section(title: string, ...content: Child[]): HTMLElement | null {
  const children = nodes(content);
  return children.length ? h('section', null, h('h2', null, title), children) : null;
}

/** A list of labels and values. Rows without a value are left out; returns null if none is left. */
export function details(...rows: [label: string, value: Child, className?: string][]): HTMLElement | null {
  const filled = rows.filter(([, value]) => value);
  if (!filled.length) return null;
  return h(
    'dl',
    { class: 'kv' },
    filled.map(([label, value, className]) =>
      h('div', { class: className }, h('dt', null, label), h('dd', null, value)),
    ),
  );
}

/** Renders a line of facts, or returns null if there are none. */
export function factsLine(className: string, ...parts: Child[]): HTMLElement | null {
  const line = facts(...parts);
  return line.length ? h('p', { class: className }, line) : null;
}

export const note = (text: string, className = 'note'): HTMLElement => h('p', { class: className }, text);

export const phoneLink = (phone: string): Child =>
  phone && h('a', { class: 'tel', href: telUrl(phone) }, phone);

export const mailLink = (address: string): Child => address && h('a', { href: mailUrl(address) }, address);

export const withQty = (name: string, qty: number): string => (qty > 1 ? `${name} × ${qty}` : name);

/** Groups items in the order in which their categories first appear. */
export const byCategory = <T>(items: T[], category: (item: T) => string): [string, T[]][] => [
  ...groupBy(items, item => category(item) || 'Other'),
];
