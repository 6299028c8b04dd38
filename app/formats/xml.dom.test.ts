/*
 * Compares `readXml` with the browser's own DOMParser, then checks its behaviour on huge input.
 * Both parsers' results are written in the same simple notation, with namespaces spelled out, so
 * that plain string comparison is enough. Any failure becomes the word "malformed", which lets the
 * random test compare refusals as well as content. The remaining tests need no second parser: they
 * check that long files let other work run and that excessive ones are refused.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { effort } from '../../test/dom';
import { readXml, XmlError } from './xml';

/** Serialises the result of `readXml` for comparison with DOMParser's, or returns "malformed". */
async function viaReadXml(xml: string): Promise<string> {
  let markup = '';
  try {
    await readXml(xml, {
      open({ space, name, attributes }) {
        markup += `<{${space}}${name}${attributesOf([...attributes])}>`;
      },
      text: text => void (markup += text),
      close: () => void (markup += '</>'),
    });
  } catch {
    return 'malformed';
  }
  return markup;
}

function viaDomParser(xml: string): string {
  const parsed = new DOMParser().parseFromString(xml, 'application/xml');
  if (parsed.querySelector('parsererror')) return 'malformed';
  const serialise = (node: Node): string => {
    if (node instanceof Element) {
      const attributes = [...node.attributes].map(({ name, value }): [string, string] => [name, value]);
      const inner = [...node.childNodes].map(serialise).join('');
      return `<{${node.namespaceURI ?? ''}}${node.localName}${attributesOf(attributes)}>${inner}</>`;
    }
    // CDATA sections are `Text` nodes too, so their content is kept. Comments and processing
    // instructions become nothing.
    return node instanceof Text ? node.data : '';
  };
  return serialise(parsed.documentElement);
}

/**
 * Sorting makes the order of attributes irrelevant, and JSON quoting keeps quotes and line breaks
 * in values unambiguous.
 */
const attributesOf = (list: [string, string][]): string =>
  list
    .toSorted(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, value]) => ` ${name}=${JSON.stringify(value)}`)
    .join('');

const ELEMENT = `<a xmlns="u:1" xmlns:w="u:2" n='1 "2"\t&amp;3'>
 caf&#233; &#x1F3A5; &lt;b&gt;\r\n<w:b w:on = "0" /><c xmlns:w="u:3"  ><w:d/></c ><w:d></w:d><![CDATA[<&>]]></a>`;

test('parses a document as DOMParser does', async () => {
  const file = `<?xml version="1.0"?>\r\n<!DOCTYPE a><!-- <x> -->${ELEMENT.replace('<c', '<!-- & --><?go on?><c')}\n`;
  // Without this check, the test would also pass if both sides returned "malformed".
  expect(viaDomParser(file)).toContain('café 🎥 <b>\n<{u:2}b w:on="0"></><{u:1}c');
  expect(await viaReadXml(file)).toBe(viaDomParser(file));
});

test('rejects the same malformed documents as DOMParser', async () => {
  // One edit removes up to 6 characters and inserts up to 3, mostly ones with a meaning in markup,
  // so many results are almost well-formed.
  const edit = fc.record({
    at: fc.nat(ELEMENT.length),
    cut: fc.nat(6),
    put: fc.string({ unit: fc.constantFrom(...'<>/&;="\' wab:!?'.split('')), maxLength: 3 }),
  });
  await fc.assert(
    fc.asyncProperty(edit, async ({ at, cut, put }) => {
      const changed = ELEMENT.slice(0, at) + put + ELEMENT.slice(at + cut);
      const wanted = viaDomParser(changed);
      // Chromium rejects "<" in an attribute value, as the standard requires, but accepts "</".
      fc.pre(!/="(?:[^"\\]|\\.)*<\//.test(wanted));
      // Some Chromium versions require a namespace name to be a valid URI, while others accept any text.
      fc.pre(!/xmlns(:w)?="(?!u:\d")[^"<&]*"/.test(changed));
      expect(await viaReadXml(changed)).toBe(wanted);
    }),
    { numRuns: 2000, seed: 7 },
  );
  expect(await viaReadXml('<a/></>')).toBe('malformed');
});

test('parsing a long file yields to the event loop', async () => {
  let turns = 0;
  // The timer can fire only while the parser gives up its turn, so `turns` counts real pauses.
  const timer = setInterval(() => turns++);
  await readXml(`<a>${'<b c="d">text</b>'.repeat(300_000)}</a>`, { open() {} });
  clearInterval(timer);
  expect(turns).toBeGreaterThan(3);
});

test.each([
  ['nesting', '<a>'.repeat(10_000_000)],
  ['attributes', `<a ${Array.from({ length: 1_000_000 }, (_, name) => `a${name}=""`).join(' ')}/>`],
  ['white space', `<a${' '.repeat(30_000_000)}`],
  ['no-break spaces', `<a ${'\u00a0'.repeat(10_000)}/>`],
  ['entities', '<!DOCTYPE a [<!ENTITY b "bbbbbbbb"><!ENTITY c "&b;&b;&b;&b;">]><a>&c;&c;</a>'],
])('excessive %s is rejected quickly', async (_, xml) => {
  const spent = await effort(() => expect(readXml(xml, { open() {} })).rejects.toBeInstanceOf(XmlError));
  // This takes under 200 ms. Parsing the whole input would take minutes.
  expect(spent).toBeLessThan(5000);
});

test.each([
  ['elements', '<b/>'.repeat(14_000_000)],
  ['attributes', '<b c="" d="" e="" f="" g="" h="" i="" j=""/>'.repeat(1_300_000)],
  ['entities', '&amp;'.repeat(11_000_000)],
])('a file with too many %s is rejected as too big', async (_, inner) => {
  await expect(readXml(`<a>${inner}</a>`, { open() {} })).rejects.toMatchObject({ code: 'big' });
});
