/** The element builder used by every screen. */

export type Child = Node | string | number | null | undefined | false | Child[];

type Handlers = {
  [Name in keyof HTMLElementEventMap as `on${Name}`]?:
    ((event: HTMLElementEventMap[Name]) => unknown) | null | false;
};
/** Absent, null and false values are skipped. */
type Optional<T> = T | null | false;

/** The element's own text, number and boolean properties. A text property also takes a number. */
type Properties<El> = {
  // A form has an index signature for its controls, which would let every name through.
  [
    Name in keyof El as string extends Name
      ? never
      : Name extends 'autocomplete'
        ? never
        : El[Name] extends string | number | boolean | null
          ? Name
          : never
  ]?: Optional<string extends El[Name] ? string | number : El[Name]>;
};

interface Markup {
  class?: Optional<string>;
  for?: Optional<string>;
  list?: Optional<string>;
  /** The DOM's own type lacks valid tokens such as "url". */
  autocomplete?: Optional<string>;
  style?: Optional<string>;
  /** Parsed as markup, so it must never contain outside text. */
  html?: Optional<string>;
  [name: `aria-${string}` | `data-${string}`]: Optional<string | number | true> | undefined;
}

/** What `h` accepts for a tag. Properties use their DOM spelling: `tabIndex`, `colSpan`, `inputMode`. */
export type Attributes<Tag extends keyof HTMLElementTagNameMap = 'div'> = Handlers &
  Markup &
  Properties<HTMLElementTagNameMap[Tag]>;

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
  attributes?: NoInfer<Attributes<Tag>> | null,
  ...children: Child[]
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  for (const [name, value] of Object.entries(attributes ?? {})) setAttribute(element, name, value);
  element.append(...flat(children));
  return element;
}

/** Flattens children as `h` does, for an existing element: `card.replaceChildren(...nodes(a, b && c))`. */
export const nodes = (...children: Child[]): Node[] =>
  [...flat(children)]
    .filter(child => child !== '')
    .map(child => (child instanceof Node ? child : new Text(child)));

/**
 * Shows a text that changes several times a second. An unchanged one costs no layout. A new one takes the place of the old
 * within its text node: if that were replaced, the browser would check all `:has()` rules again.
 */
export function setTextIfChanged(element: HTMLElement, text: string): void {
  const { firstChild, lastChild } = element;
  if (element.textContent === text) return;
  if (firstChild instanceof Text && firstChild === lastChild) firstChild.data = text;
  else element.textContent = text;
}

/** Builds an SVG element. */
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
