/*
 * Fixes by example how a link is found in pasted text, which error code a bad one gives, and what
 * cleaning makes of odd values. The link tests pack a document and send it through readShared,
 * while the later groups call the rules and cleaners directly with plain objects. Expected lists
 * are written out in full where a limit or a renumbering decides the result, so changing a limit
 * means working out those numbers again. One test removes a browser global, which the hook below
 * restores.
 */
import { deflateRawSync } from 'node:zlib';
import ICAL from 'ical.js';
import { afterEach, describe, expect, test, vi } from 'vitest';
import { cleanContact, vcard, vcardFile } from './contact';
import { cleanCrew } from './crew';
import { cleanGear } from './gear';
import { addHref, readShared } from './read';
import { amount, count, day, line, mail, site, text, time } from './rules';

const packed = (doc: unknown): string => `1.${deflateRawSync(JSON.stringify(doc)).toString('base64url')}`;
/**
 * A name alone is enough for a valid contact card.
 */
const CARD = packed({ kind: 'contact', name: 'Ana' });
const times = <T>(length: number, make: (index: number) => T): T[] =>
  Array.from({ length }, (_, i) => make(i));

// Runs even after a failed test. Otherwise later reads in this file would end in "old".
afterEach(() => vi.unstubAllGlobals());

// The characters &, %, =, ) and . can't be part of the packed text after its prefix, so they end
// it. In the last case the empty line ends the link, and "#12" doesn't match because no dot
// follows a 0 or 1.
test.each([
  CARD,
  `https://a.example/shared.html?utm=1#${CARD}`,
  `index.html#add=${CARD}`,
  ` #${CARD.slice(0, 9)}\r\n\u00a0${CARD.slice(9)}\n`,
  `https://a.example/shared.html#${CARD}&utm_source=mail`,
  `(see https://a.example/shared.html#${CARD}).`,
  `${CARD}%20`,
  `${CARD}=`,
  `Here it is: https://a.example/shared.html#${CARD}\r\n\r\nThanks, Ana. Ring me on #12`,
])('finds the document in %j', async link => {
  expect(await readShared(link)).toMatchObject({ kind: 'contact', name: 'Ana' });
  // The address is built from the first reading, which joins all the words, so it is checked just
  // for links with no words run into them.
  expect(addHref(link)).toBe(`index.html#add=${CARD}`);
});

// Letters of the words that follow are valid packed characters, so the first reading fails and
// shorter ones are tried. The wrapped link gives four words, read as 4, 1, 3 and then 2, and the
// first two words are the link.
test.each([
  ['on the same line', `https://a.example/shared.html#${CARD} Thanks for coming`],
  ['on the next line', `https://a.example/shared.html#${CARD}\nThanks\nAna`],
  [
    'after a wrapped link',
    `https://a.example/shared.html#${CARD.slice(0, 30)}\n${CARD.slice(30)} Thanks\nAna`,
  ],
])('leaves out words %s', async (_, text) => {
  expect(await readShared(text)).toMatchObject({ kind: 'contact', name: 'Ana' });
});

// The limit itself is allowed: 400,000 characters pass the size check and fail for holding no
// link. The 3 MB name packs into a short link, so it is the unpacked size that stops it. A kind
// that is a list reads as empty, hence "damaged" and not "kind".
test.each([
  ['nothing', null, 'none'],
  ['a prefix in capitals', `#ADD=${CARD}`, 'none'],
  ['400,000 characters', 'x'.repeat(400_000), 'none'],
  ['400,001 characters', 'x'.repeat(400_001), 'big'],
  ['over 3 MB unpacked', packed({ kind: 'contact', name: 'x'.repeat(3e6) }), 'big'],
  ['a missing end', CARD.slice(0, -4), 'damaged'],
  ['a list', packed([{ kind: 'contact' }]), 'damaged'],
  ['no kind', packed({ kind: ['crew'], date: '2031-06-10' }), 'damaged'],
  ['30 February', packed({ kind: 'crew', date: '2031-02-30' }), 'damaged'],
  ['a card with only a website', packed({ kind: 'contact', website: 'a.example' }), 'damaged'],
  ['a list without named items', packed({ kind: 'gear', items: [{ serial: '1' }] }), 'damaged'],
  ['an unknown kind', packed({ kind: 'constructor' }), 'kind'],
  ['a quote', packed({ kind: 'quote' }), 'doc'],
])('refuses %s', async (_, link, code) => {
  await expect(readShared(link)).rejects.toMatchObject({ code });
});

test('the advice depends on how the link came and what the browser can do', async () => {
  await expect(readShared('hello')).rejects.toThrow('starts with zarn.example and has');
  await expect(readShared('hello', { scanned: true })).rejects.toMatchObject({ code: 'scan' });
  vi.stubGlobal('DecompressionStream', undefined);
  await expect(readShared(CARD)).rejects.toMatchObject({ code: 'old' });
});

/**
 * Binds the maximum, so that amount fits the table's rules of one argument.
 */
const upTo100 = (value: unknown): unknown => amount(value, 100);

// A cut never leaves half an emoji: 199 letters and one of two units come out as 199 letters. Note
// how count and amount differ: count moves a number into its range (-3 gives 1, 20,000 gives
// 9999), while amount keeps 0 and turns what it can't accept into an empty string.
test.each<[(value: unknown) => unknown, unknown, unknown]>([
  [line, ' a\r\n\tb\u2028c ', 'a b c'],
  [line, `${'x'.repeat(199)}🎬`, 'x'.repeat(199)],
  [line, true, 'true'],
  [line, ['a'], ''],
  [line, 'a\ud83c b\udf08 🎬', 'a b 🎬'],
  [line, 'Ana \u202eziuR\u202c\u2066\u200f', 'Ana ziuR'],
  [text, '1 Quay\ud83c\n\u202eLeith', '1 Quay\nLeith'],
  [mail, 'ana@\u202enorth.example', 'ana@north.example'],
  [text, 'a\r\nb\rc\t\0d', 'a\nb\nc d'],
  [day, '2032-02-29T10:00', '2032-02-29'],
  [day, '2100-02-29', ''],
  [day, '2031-13-01', ''],
  [day, '1969-12-31', ''],
  [day, '2200-12-31', '2200-12-31'],
  [day, '2201-01-01', ''],
  [time, '7:30', '7:30'],
  [time, '07:30pm', '07:30'],
  [time, '7:30pm', ''],
  [time, '24:00', ''],
  [count, -3, 1],
  [count, '2.9', 2],
  [count, 20_000, 9999],
  [count, { toString: 1, valueOf: 1 }, 1],
  [upTo100, '12.5', 12.5],
  [upTo100, 0, 0],
  [upTo100, null, ''],
  [upTo100, true, ''],
  [upTo100, 101, ''],
  [mail, ' zoë@a.example ', 'zoë@a.example'],
  [mail, 'a@b.example?subject=x', ''],
  [mail, 'a@b.example,c', ''],
  [mail, 'a@example.', ''],
  [site, 'Films.example', 'https://films.example/'],
  [site, 'javascript:alert(1)//a.b', ''],
  [site, 'https://localhost', ''],
  [site, 'a.example:8080', ''],
])('%o cleans %j', (rule, sent, cleaned) => {
  expect(rule(sent)).toBe(cleaned);
});

describe('a shoot', () => {
  const shoot = (fields: object) => cleanCrew({ date: '2031-06-10', ...fields });

  // Just the listed fields are compared, but lists must match in length, so the crew case also
  // shows that null is dropped. An empty banner is still a banner; a null one makes the strip a
  // scene.
  test.each([
    [
      { v: 2.5, made: 1000.9 },
      { v: 2, newer: true, made: 1000 },
    ],
    [
      { v: 'x', made: 5e12 },
      { v: 1, newer: false, made: 0 },
    ],
    [{ endDate: '2031-06-10' }, { endDate: '' }],
    [{ ref: 'practice-booking' }, { ref: '' }],
    [{ crew: [null, { email: 'ask Sam' }] }, { crew: [{ email: '', emailText: 'ask Sam' }] }],
    [{ shots: [{ done: 'yes' }, { done: true }] }, { shots: [{ done: false }, { done: true }] }],
    [
      { scenes: [{ items: [{ banner: '' }, { banner: null, kind: 'x" onclick="' }] }] },
      { scenes: [{ items: [{ banner: '' }, { kind: 'sb-int-day' }] }] },
    ],
  ])('reads %j', (sent, cleaned) => {
    expect(shoot(sent)).toMatchObject(cleaned);
  });

  // Ten days of 401 strips make 4,010. Six days keep 400 and the seventh gets the last 100 of
  // 2,500, which leaves 1,510 cut. Days without room stay in the list, empty.
  test('keeps 2,500 strips, 400 a day, and counts the rest', () => {
    const { scenes, cut } = shoot({ scenes: times(10, () => ({ items: times(401, () => ({})) })) });
    expect(scenes.map(({ items }) => items.length)).toEqual([400, 400, 400, 400, 400, 400, 100, 0, 0, 0]);
    expect(cut).toBe(1510);
  });

  test('takes no new cast names after 1,000, but keeps known ones', () => {
    // Ten strips of 100 names use up all 1,000 places. The last strip then loses "new" and keeps
    // "0-0" once.
    const items = [
      ...times(10, i => ({ cast: times(100, j => `${i}-${j}`) })),
      { cast: ['new', '0-0', '0-0'] },
    ];
    expect(shoot({ scenes: [{ items }] }).scenes[0]?.items.at(-1)).toMatchObject({ cast: ['0-0'] });
  });
});

describe('an equipment list', () => {
  test('points its kits at the items that survive', () => {
    // A and B move from 0 and 3 to 0 and 1. The second entry for B replaces its quantity but keeps
    // its place, giving [1,5] before [0,4]. The text "0" matches no index, because indexes are
    // compared as numbers.
    const entries = [[3, 2], [1, 1], ['0', 1], 0, [0, 4], [3, 5], [9, 1]];
    const { kits } = cleanGear({
      items: [{ name: 'A' }, { name: ' ' }, null, { name: 'B' }],
      kits: [{ name: 'Kit', items: entries }, { name: 'Empty', items: [[1, 1]] }, { items: [[0, 1]] }],
    });
    expect(kits.map(kit => JSON.stringify(kit.items))).toEqual(['[[1,5],[0,4]]']);
  });

  test('keeps 2,000 items and 5,000 kit entries', () => {
    const items = times(2300, i => [i, 1]);
    const list = cleanGear({
      items: times(2300, i => ({ name: i })),
      kits: ['', 'B', 'C', 'D'].map(name => ({ name, items })),
    });
    expect([list.items.length, list.cut]).toEqual([2000, 300]);
    // The unnamed kit takes 2,000 of the 5,000 places before it is dropped. B gets 2,000, C the
    // last 1,000, and D is dropped as empty.
    expect(list.kits.map(kit => kit.items.length)).toEqual([2000, 1000]);
  });
});

describe('a vCard', () => {
  const card = cleanContact({ name: 'Ana María Ruiz', phone: '+34 600' });

  test('is read back by another parser, and no value can add a property', () => {
    // These values skip cleanContact, so vcard itself has to handle the line breaks.
    const details = { business: 'Ruiz, Lind; Co\\', title: 'DP\rNOTE:x', website: 'a.example/\nNOTE:x' };
    const parsed = new ICAL.Component(
      ICAL.parse(vcard({ ...card, ...details, location: 'Cádiz, ES' })) as [],
    );
    // The whole set of properties is compared, so an injected NOTE would show up as an extra key.
    expect(Object.fromEntries(parsed.getAllProperties().map(p => [p.name, p.getFirstValue()]))).toEqual({
      version: '3.0',
      n: ['María Ruiz', 'Ana', '', '', ''],
      fn: 'Ana María Ruiz',
      org: 'Ruiz, Lind; Co\\',
      title: 'DP\nNOTE:x',
      tel: '+34 600',
      url: 'https://a.example/NOTE:x',
      adr: ['', '', 'Cádiz, ES', '', '', '', ''],
    });
  });

  // A run of other characters becomes one underscore. Combining marks are kept, or the vowel signs
  // of the Hindi name would be lost.
  test.each([
    ['../Ana Ruiz', '_Ana_Ruiz.vcf'],
    ['अनिल शर्मा', 'अनिल_शर्मा.vcf'],
    ['', 'contact.vcf'],
  ])('of %j is saved as %s', (name, fileName) => {
    expect(vcardFile({ ...card, name }).name).toBe(fileName);
  });
});
