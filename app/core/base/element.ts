/** The element builder that every screen is drawn with. */

export type Child = Node | string | number | null | undefined | false | Child[];

type Handlers = {
  [Name in keyof HTMLElementEventMap as `on${Name}`]?:
    ((event: HTMLElementEventMap[Name]) => unknown) | null | false;
};
/** Names to values. Absent, null and false are skipped; "on…" attaches a handler; "html" takes only markup the program made. */
export type Attributes = Handlers & { [name: string]: unknown };

const asAttribute = (name: string): boolean => /^(style|list|aria-.*|data-.*)$/.test(name);

function setAttribute(element: HTMLElement, name: string, value: unknown): void {
  if (value == null || value === false) return;
  if (name === 'class') element.className = String(value);
  else if (name === 'html') element.innerHTML = String(value);
  else if (name.startsWith('on')) element.addEventListener(name.slice(2), value as EventListener);
  else if (name === 'for') element.setAttribute('for', String(value));
  else if (asAttribute(name)) element.setAttribute(name, String(value));
  else if (name in element) (element as unknown as Record<string, unknown>)[name] = value;
  else element.setAttribute(name, value === true ? '' : String(value));
}

function* flat(children: Child[]): Generator<Node | string> {
  for (const child of children)
    if (Array.isArray(child)) yield* flat(child);
    else if (child != null && child !== false) yield child instanceof Node ? child : String(child);
}

export function h<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  attributes?: Attributes | null,
  ...children: Child[]
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  for (const [name, value] of Object.entries(attributes ?? {})) setAttribute(element, name, value);
  element.append(...flat(children));
  return element;
}

/** Children by the same rules, for an element that is there already: `card.replaceChildren(...nodes(a, b && c))`. */
export const nodes = (...children: Child[]): Node[] =>
  [...flat(children)]
    .filter(child => child !== '')
    .map(child => (child instanceof Node ? child : new Text(child)));

/** A part of a drawing. */
export function svg<Tag extends keyof SVGElementTagNameMap>(
  tag: Tag,
  attributes: Record<string, string | number>,
  ...children: Child[]
): SVGElementTagNameMap[Tag] {
  const element = document.createElementNS('http://www.w3.org/2000/svg', tag);
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value));
  element.append(...flat(children));
  return element;
}
