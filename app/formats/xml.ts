import { breather } from './turns';
import { XML_ENTITIES } from './xml-entities';

/**
 * A streaming XML parser. DOMParser builds a tree of the whole file, which blocks the page for seconds on a long
 * script, and for longer on a malicious one. This parser builds no tree and yields to the event loop regularly. It
 * rejects the same malformed documents as DOMParser.
 */
export interface XmlTag {
  /** The local name, without a namespace prefix. */
  name: string;
  /** The namespace URI, or an empty string if the element has no namespace. */
  space: string;
  /** Keyed by the attribute's name as written, including its prefix. */
  attributes: ReadonlyMap<string, string>;
  parent?: XmlTag;
}

export interface XmlHandler {
  /** Return false to skip the element and its content. `close` is not called for a skipped element. */
  open(tag: XmlTag): boolean | void;
  text?(text: string): void;
  close?(tag: XmlTag): void;
}

interface OpenTag extends XmlTag {
  parent?: OpenTag;
  written: string;
  /** The previous bindings of the prefixes that this element declares, to be restored when it closes. */
  outer?: [prefix: string, space: string | undefined][];
}

/** The code is "big" if the document exceeds the markup limit. Without a code, the document is malformed. */
export class XmlError extends Error {
  constructor(
    message: string,
    readonly code?: 'big',
  ) {
    super(message);
  }
}

/** These limits stop malicious files. Real documents stay far below them. */
const DEEPEST = 2000;
const MOST_ATTRIBUTES = 1000;
/** The limit on tags, attributes, entities and comments together: about 60 MB of a real document, or 1 s of parsing. */
const MOST_MARKUP = 5_000_000;
const TAGS_AT_ONCE = 500;

// oxlint-disable-next-line no-control-regex
const NOT_IN_XML = /[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]/;
/** The white space of XML. A name can hold the no-break space that `\s` also matches, and matching both takes very long. */
const SPACE = '[ \\t\\r\\n]';
const PART = '[A-Za-z_\x80-\uffff][\\w.\x80-\uffff-]*';
const NAME = `(${PART}(?::${PART})?)`;
const OPENING = new RegExp(`<${NAME}(/?>)?`, 'y');
const ATTRIBUTE = new RegExp(`${SPACE}+${NAME}${SPACE}*=${SPACE}*(?:"([^"<]*)"|'([^'<]*)')`, 'y');
const OPENING_END = /[ \t\r\n]*\/?>/y;
const CLOSING = /<\/([^ \t\r\n<>]+)[ \t\r\n]*>/y;
const NUMBERED = /^&#(?:(\d{1,7})|x([\da-fA-F]{1,6}));$/;
const BARE: Pick<OpenTag, 'attributes' | 'outer'> = { attributes: new Map() };

export async function readXml(xml: string, handler: XmlHandler): Promise<void> {
  const reader = new XmlReader(xml, handler);
  const breathe = breather();
  while (reader.read(TAGS_AT_ONCE)) await breathe();
}

class XmlReader {
  private at = 0;
  private depth = 0;
  private current?: OpenTag;
  private done = false;
  private markup = 0;
  /** The element that the handler asked to skip, while we are inside it. */
  private skipped?: OpenTag;
  private readonly spaces = new Map([
    ['xml', 'http://www.w3.org/XML/1998/namespace'],
    ['xmlns', 'http://www.w3.org/2000/xmlns/'],
    ['', ''],
  ]);

  constructor(
    private readonly xml: string,
    private readonly handler: XmlHandler,
  ) {
    if (NOT_IN_XML.test(xml)) throw new XmlError('A character that XML cannot hold');
  }

  /** Parses up to `tags` more tags. Returns false at the end of the document. */
  read(tags: number): boolean {
    for (let tag = 0; tag < tags; tag++) {
      const next = this.xml.indexOf('<', this.at);
      this.text(this.xml.slice(this.at, next < 0 ? undefined : next));
      if (next < 0) {
        if (this.current || !this.done) throw new XmlError('The text ends too early');
        return false;
      }
      this.at = next;
      this.count();
      const kind = this.xml.charAt(next + 1);
      if (kind === '/') this.closing();
      else if (kind === '!') this.declaration();
      else if (kind === '?') this.skipPast('?>', 2);
      else this.opening();
    }
    return true;
  }

  private count(): void {
    if (++this.markup > MOST_MARKUP) throw new XmlError('Too much markup', 'big');
  }

  private text(raw: string): void {
    if (!this.current && /[^ \t\r\n\ufeff]/.test(raw)) throw new XmlError('Text outside the document');
    if (!raw || !this.current) return;
    const text = this.plain(lines(raw));
    if (!this.skipped) this.handler.text?.(text);
  }

  /** Replaces the entities in `text` with their characters. */
  private plain(text: string): string {
    let and = text.indexOf('&');
    if (and < 0) return text;
    let plain = '';
    let from = 0;
    for (; and >= 0; and = text.indexOf('&', from)) {
      this.count();
      const end = text.indexOf(';', and) + 1 || text.length;
      plain += text.slice(from, and) + character(text.slice(and, end));
      from = end;
    }
    return plain + text.slice(from);
  }

  private opening(): void {
    const [, written = '', bareEnd] = this.match(OPENING);
    if (!this.current && this.done) throw new XmlError('A second document');
    const { attributes, outer } = bareEnd ? BARE : this.attributes();
    const end = bareEnd ?? this.match(OPENING_END)[0];
    for (const name of attributes.keys()) if (name.includes(':')) this.spaceOf(name);
    const tag: OpenTag = {
      name: written.slice(written.indexOf(':') + 1),
      space: this.spaceOf(written),
      attributes,
      parent: this.current,
      written,
      outer,
    };
    this.current = tag;
    if (++this.depth > DEEPEST) throw new XmlError('Nested too deeply');
    if (!this.skipped && this.handler.open(tag) === false) this.skipped = tag;
    if (end.endsWith('/>')) this.leave(tag);
  }

  private attributes(): Pick<OpenTag, 'attributes' | 'outer'> {
    let attributes: Map<string, string> | undefined;
    let outer: OpenTag['outer'];
    for (;;) {
      ATTRIBUTE.lastIndex = this.at;
      const found = ATTRIBUTE.exec(this.xml);
      if (!found) return attributes ? { attributes, outer } : BARE;
      this.at = ATTRIBUTE.lastIndex;
      this.count();
      const [, name = '', double, single] = found;
      const value = this.plain((double ?? single ?? '').replace(/\r\n|[\t\r\n]/g, ' '));
      attributes ??= new Map();
      if (attributes.has(name) || attributes.size >= MOST_ATTRIBUTES)
        throw new XmlError(`Too many attributes, or two named ${name}`);
      attributes.set(name, value);
      if (name !== 'xmlns' && !name.startsWith('xmlns:')) continue;
      const prefix = name.slice(6);
      if (prefix && !value) throw new XmlError(`No address for the prefix ${prefix}`);
      (outer ??= []).push([prefix, this.spaces.get(prefix)]);
      this.spaces.set(prefix, value);
    }
  }

  private spaceOf(name: string): string {
    const space = this.spaces.get(name.slice(0, Math.max(name.indexOf(':'), 0)));
    if (space === undefined) throw new XmlError(`Unknown prefix in ${name}`);
    return space;
  }

  private closing(): void {
    const { current, at } = this;
    if (!current) throw new XmlError('An end without a beginning');
    const { written } = current;
    const end = at + 2 + written.length;
    if (this.xml.startsWith(written, at + 2) && this.xml.charAt(end) === '>') this.at = end + 1;
    else if (this.match(CLOSING)[1] !== written) throw new XmlError(`Another element ends inside ${written}`);
    this.leave(current);
  }

  private leave(tag: OpenTag): void {
    if (this.skipped === tag) this.skipped = undefined;
    else if (!this.skipped) this.handler.close?.(tag);
    for (const [prefix, space] of tag.outer ?? [])
      if (space === undefined) this.spaces.delete(prefix);
      else this.spaces.set(prefix, space);
    this.current = tag.parent;
    this.depth--;
    this.done = !this.current;
  }

  /** Parses a comment, CDATA section or doctype. Entity declarations are rejected: a few can expand to gigabytes. */
  private declaration(): void {
    if (this.xml.startsWith('<!--', this.at)) this.skipPast('-->', 4);
    else if (this.current && this.xml.startsWith('<![CDATA[', this.at)) {
      const start = this.at + 9;
      this.skipPast(']]>', 9);
      if (!this.skipped) this.handler.text?.(lines(this.xml.slice(start, this.at - 3)));
    } else {
      const end = this.xml.indexOf('>', this.at);
      if (
        this.current ||
        this.done ||
        end < 0 ||
        !/^<!DOCTYPE[ \t\r\n][^[]*$/.test(this.xml.slice(this.at, end))
      )
        throw new XmlError('An unknown declaration');
      this.at = end + 1;
    }
  }

  private skipPast(mark: string, opening: number): void {
    const end = this.xml.indexOf(mark, this.at + opening);
    if (end < 0) throw new XmlError(`No ${mark}`);
    this.at = end + mark.length;
  }

  private match(pattern: RegExp): RegExpExecArray {
    pattern.lastIndex = this.at;
    const found = pattern.exec(this.xml);
    if (!found) throw new XmlError(`Malformed near ${this.xml.slice(this.at, this.at + 20)}`);
    this.at = pattern.lastIndex;
    return found;
  }
}

/** Normalises line breaks to "\n", as the XML standard requires. */
const lines = (text: string): string => (text.includes('\r') ? text.replace(/\r\n?/g, '\n') : text);

/** Decodes a predefined entity or a numeric character reference. */
function character(entity: string): string {
  const named = XML_ENTITIES.get(entity);
  if (named) return named;
  const [, decimal, hex = ''] = NUMBERED.exec(entity) ?? [];
  const code = decimal ? Number(decimal) : parseInt(hex, 16);
  const letter = code <= 0x10ffff ? String.fromCodePoint(code) : '';
  if (!letter || NOT_IN_XML.test(letter)) throw new XmlError('An unknown entity');
  return letter;
}
