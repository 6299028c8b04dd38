import { LIMITS } from '../table';

/**
 * Finds elements in the XML of a workbook by searching forward for their tags. Markup that is damaged, or built to be
 * slow, makes the answer shorter but never takes more than a walk through the text.
 */
interface Tag {
  attributes: string;
  /** What stands between the opening and the closing tag; empty for an element without one. */
  inner: string;
  start: number;
  end: number;
}

/** The tags of an element as a text writes them, prefix and all. */
export interface Named {
  open: string;
  close: string;
}

/** The prefix of the first element of this name. It holds for all of them, and for what they hold. */
export const prefixOf = (xml: string, name: string): string =>
  new RegExp(`<([\\w.-]+:)?${name}[\\s/>]`).exec(xml)?.[1] ?? '';

export const named = (name: string): Named => ({ open: `<${name}`, close: `</${name}>` });

const namedIn = (xml: string, name: string | Named): Named =>
  typeof name === 'string' ? named(prefixOf(xml, name) + name) : name;

/**
 * The elements of one name, in order. One inside another of the same name isn't told apart. No more are given than
 * `most`: a workbook has fewer, but a file made to keep the reader busy can have many millions.
 */
export function* tags(xml: string, name: string | Named, most = 65_536): Generator<Tag, undefined> {
  const known = namedIn(xml, name);
  let tag = find(xml, known, 0);
  for (let given = 0; tag && given < most; given++) {
    yield tag;
    tag = find(xml, known, tag.end);
  }
}

/** What the first element of this name holds; empty when there is none. */
export const innerOf = (xml: string, name: string | Named): string =>
  find(xml, namedIn(xml, name), 0)?.inner ?? '';

export function find(xml: string, { open, close }: Named, from: number): Tag | undefined {
  let start = xml.indexOf(open, from);
  while (start >= 0 && !endsName(xml.charCodeAt(start + open.length)))
    start = xml.indexOf(open, start + open.length); // "col" begins like "c"
  if (start < 0) return undefined;
  const after = start + open.length;
  const bracket = xml.indexOf('>', after);
  if (bracket < 0) return undefined;
  if (xml.charCodeAt(bracket - 1) === SLASH)
    return { attributes: xml.slice(after, bracket - 1), inner: '', start, end: bracket + 1 };
  const closing = xml.indexOf(close, bracket);
  if (closing < 0) return undefined;
  return {
    attributes: xml.slice(after, bracket),
    inner: xml.slice(bracket + 1, closing),
    start,
    end: closing + close.length,
  };
}

const SLASH = 47;
const endsName = (code: number) =>
  code === 62 || code === SLASH || code === 32 || code === 9 || code === 10 || code === 13;

/** An attribute's value, or nothing where the element has none of this name. */
export function attr(attributes: string, name: string): string | undefined {
  const usual = attributes.indexOf(` ${name}="`);
  if (usual >= 0) {
    const start = usual + name.length + 3;
    const end = attributes.indexOf('"', start);
    return end < 0 ? undefined : unxml(attributes.slice(start, end));
  }
  if (!attributes.includes(name)) return undefined;
  const found = new RegExp(`(?:^|\\s)${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`).exec(attributes);
  return found ? unxml(found[1] ?? found[2] ?? '') : undefined;
}

const ENTITIES = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
]);

/** A character takes ten to write at most ("&#x10FFFF;"), and no one keeps more of them than a cell does. */
const MOST_ESCAPED = 10 * (LIMITS.cell + 1);

/** Text as it was before it was written as XML, and before Excel wrote characters that XML can't hold as "_x000D_". */
export function unxml(text: string): string {
  if (!text.includes('&') && !text.includes('_x') && !text.includes('<![')) return text;
  const escaped = /<!\[CDATA\[(.*?)(?:\]\]>|$)|&(?:#x([\da-f]+)|#(\d+)|([a-z]+));/gis;
  return text
    .slice(0, MOST_ESCAPED)
    .replace(escaped, (whole, literal?: string, hex?: string, decimal?: string, name?: string) => {
      if (literal !== undefined) return literal;
      if (name) return ENTITIES.get(name.toLowerCase()) ?? whole;
      return character(hex ? parseInt(hex, 16) : Number(decimal));
    })
    .replace(/_x([\da-fA-F]{4})_/g, (_, hex: string) => character(parseInt(hex, 16)));
}

/** Control characters have no place in a cell, tabs and line breaks apart. */
function character(code: number): string {
  const fits = code === 9 || code === 10 || code === 13 || (code >= 32 && code <= 0x10ffff);
  return fits ? String.fromCodePoint(code) : '';
}

/** The text of a string with its runs joined, and without the readings that stand over Japanese text. */
export function textOf(xml: string, run: string | Named = 't'): string {
  const plain = /^<t(?: [^<>]*)?>([^<&_]*)<\/t>$/.exec(xml); // as nearly all are written
  if (plain) return plain[1] ?? '';
  let shown = xml;
  if (xml.includes('rPh')) {
    shown = '';
    let from = 0;
    for (const { start, end } of tags(xml, 'rPh')) {
      shown += xml.slice(from, start);
      from = end;
    }
    shown += xml.slice(from);
  }
  let text = '';
  for (const { inner } of tags(shown, run)) text += unxml(inner);
  return text;
}
