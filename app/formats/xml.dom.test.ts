import fc from 'fast-check';
import { expect, test } from 'vitest';
import { readXml, XmlError } from './xml';

/** What a file says, told in one line, or "malformed". */
async function ours(xml: string): Promise<string> {
  let told = '';
  try {
    await readXml(xml, {
      open({ space, name, attributes }) {
        told += `<{${space}}${name}${attributesOf([...attributes])}>`;
      },
      text: text => void (told += text),
      close: () => void (told += '</>'),
    });
  } catch {
    return 'malformed';
  }
  return told;
}

function theBrowsers(xml: string): string {
  const parsed = new DOMParser().parseFromString(xml, 'application/xml');
  if (parsed.querySelector('parsererror')) return 'malformed';
  const tell = (node: Node): string => {
    if (node instanceof Element) {
      const attributes = [...node.attributes].map(({ name, value }): [string, string] => [name, value]);
      const inner = [...node.childNodes].map(tell).join('');
      return `<{${node.namespaceURI ?? ''}}${node.localName}${attributesOf(attributes)}>${inner}</>`;
    }
    return node instanceof Text ? node.data : '';
  };
  return tell(parsed.documentElement);
}

const attributesOf = (list: [string, string][]): string =>
  list
    .toSorted(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, value]) => ` ${name}=${JSON.stringify(value)}`)
    .join('');

const ELEMENT = `<a xmlns="u:1" xmlns:w="u:2" n='1 "2"\t&amp;3'>
 caf&#233; &#x1F3A5; &lt;b&gt;\r\n<w:b w:on = "0" /><c xmlns:w="u:3"  ><w:d/></c ><w:d></w:d><![CDATA[<&>]]></a>`;

test('reads what the browser reads', async () => {
  const file = `<?xml version="1.0"?>\r\n<!DOCTYPE a><!-- <x> -->${ELEMENT.replace('<c', '<!-- & --><?go on?><c')}\n`;
  expect(theBrowsers(file)).toContain('café 🎥 <b>\n<{u:2}b w:on="0"></><{u:1}c');
  expect(await ours(file)).toBe(theBrowsers(file));
});

test('refuses what the browser refuses', async () => {
  const edit = fc.record({
    at: fc.nat(ELEMENT.length),
    cut: fc.nat(6),
    put: fc.string({ unit: fc.constantFrom(...'<>/&;="\' wab:!?'.split('')), maxLength: 3 }),
  });
  await fc.assert(
    fc.asyncProperty(edit, async ({ at, cut, put }) => {
      const changed = ELEMENT.slice(0, at) + put + ELEMENT.slice(at + cut);
      const wanted = theBrowsers(changed);
      // Chromium refuses "<" in a value as the standard says, yet lets "</" pass.
      fc.pre(!/="(?:[^"\\]|\\.)*<\//.test(wanted));
      // Some versions want an address as the name of a space, others take any.
      fc.pre(!/xmlns(:w)?="(?!u:\d")[^"<&]*"/.test(changed));
      expect(await ours(changed)).toBe(wanted);
    }),
    { numRuns: 2000, seed: 7 },
  );
  expect(await ours('<a/></>')).toBe('malformed');
});

test('a long file leaves the page its turns', async () => {
  let turns = 0;
  const timer = setInterval(() => turns++);
  await readXml(`<a>${'<b c="d">text</b>'.repeat(300_000)}</a>`, { open() {} });
  clearInterval(timer);
  expect(turns).toBeGreaterThan(3);
});

test.each([
  ['nesting', '<a>'.repeat(10_000_000)],
  ['attributes', `<a ${Array.from({ length: 1_000_000 }, (_, name) => `a${name}=""`).join(' ')}/>`],
  ['white space', `<a${' '.repeat(30_000_000)}`],
  ['entities', '<!DOCTYPE a [<!ENTITY b "bbbbbbbb"><!ENTITY c "&b;&b;&b;&b;">]><a>&c;&c;</a>'],
])('%s without end is refused at once', async (_, xml) => {
  const start = performance.now();
  await expect(readXml(xml, { open() {} })).rejects.toBeInstanceOf(XmlError);
  // On an idle machine a sixth of a second; read to its end, minutes.
  expect(performance.now() - start).toBeLessThan(5000);
});

test.each([
  ['elements', '<b/>'.repeat(14_000_000)],
  ['attributes', '<b c="" d="" e="" f="" g="" h="" i="" j=""/>'.repeat(1_300_000)],
  ['entities', '&amp;'.repeat(11_000_000)],
])('a file made of %s is given up before its end', async (_, inner) => {
  await expect(readXml(`<a>${inner}</a>`, { open() {} })).rejects.toMatchObject({ code: 'big' });
});
