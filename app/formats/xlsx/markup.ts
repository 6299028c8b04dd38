import { LIMITS } from '../table';
import { XML_ENTITIES } from '../xml-entities';

/**
 * Finds elements in a workbook's XML by searching for their tags, without parsing it. Damaged or malicious markup can
 * produce fewer results, but the search always takes linear time.
 *
 * `readXml` isn't used here, because a sheet can have 600,000 cells. It takes three to four times as long, can't stop
 * after the rows that we keep, and refuses a whole document for one malformed tag.
 */
interface Tag {
  attributes: string;
  /** The markup between the opening and closing tags. It is empty for a self-closing element. */
  inner: string;
  start: number;
  end: number;
}

/** The strings that open and close an element, including its namespace prefix. */
export interface TagStrings {
  open: string;
  close: string;
}

/** Returns the namespace prefix of the first `name` element. We assume that its siblings and children use it too. */
export const namespacePrefix = (xml: string, name: string): string =>
  new RegExp(`<([\\w.-]+:)?${name}[\\s/>]`).exec(xml)?.[1] ?? '';

export const tagStrings = (name: string): TagStrings => ({ open: `<${name}`, close: `</${name}>` });

const namedIn = (xml: string, name: string | TagStrings): TagStrings =>
  typeof name === 'string' ? tagStrings(namespacePrefix(xml, name) + name) : name;

/**
 * Yields the elements with the given name, in order. Nesting of the same name is not supported. It stops after `most`
 * elements, because a malicious file can contain many millions.
 */
export function* tags(xml: string, name: string | TagStrings, most = 65_536): Generator<Tag, undefined> {
  const known = namedIn(xml, name);
  let tag = findElement(xml, known, 0);
  for (let given = 0; tag && given < most; given++) {
    yield tag;
    tag = findElement(xml, known, tag.end);
  }
}

/** Returns the content of the first element with this name, or an empty string if there is none. */
export const innerMarkup = (xml: string, name: string | TagStrings): string =>
  findElement(xml, namedIn(xml, name), 0)?.inner ?? '';

export function findElement(xml: string, { open, close }: TagStrings, from: number): Tag | undefined {
  let start = xml.indexOf(open, from);
  while (start >= 0 && !endsName(xml.charCodeAt(start + open.length)))
    start = xml.indexOf(open, start + open.length); // A search for "<c" also finds "<col".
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

/** Returns an attribute's unescaped value, or undefined if the attribute is missing. */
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

/**
 * The most characters that `unxml` decodes. The longest escape ("&#x10FFFF;") has ten characters, so this is always
 * enough to exceed `LIMITS.cell`.
 */
const MOST_ESCAPED = 10 * (LIMITS.cell + 1);

/** Unescapes XML entities, CDATA sections and Excel's own "_x000D_" escapes. */
export function unxml(text: string): string {
  if (!text.includes('&') && !text.includes('_x') && !text.includes('<![')) return text;
  const escaped = /<!\[CDATA\[(.*?)(?:\]\]>|$)|&(?:#x([\da-f]+)|#(\d+)|([a-z]+));/gis;
  return text
    .slice(0, MOST_ESCAPED)
    .replace(escaped, (whole, literal?: string, hex?: string, decimal?: string, name?: string) => {
      if (literal !== undefined) return literal;
      if (name) return XML_ENTITIES.get(`&${name.toLowerCase()};`) ?? whole;
      return character(hex ? parseInt(hex, 16) : Number(decimal));
    })
    .replace(/_x([\da-fA-F]{4})_/g, (_, hex: string) => character(parseInt(hex, 16)));
}

/** Converts a code point to a string, dropping control characters other than tabs and line breaks. */
function character(code: number): string {
  const fits = code === 9 || code === 10 || code === 13 || (code >= 32 && code <= 0x10ffff);
  return fits ? String.fromCodePoint(code) : '';
}

/** Joins the runs of a rich-text string, without the phonetic readings (`<rPh>`) of Japanese text. */
export function textOf(xml: string, run: string | TagStrings = 't'): string {
  const plain = /^<t(?: [^<>]*)?>([^<&_]*)<\/t>$/.exec(xml); // Fast path for the most common form.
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
