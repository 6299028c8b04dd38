/*
 * Runs the settings module against an in-memory `localStorage` that can be made to refuse writes.
 * The module reads its record once, while it loads, so `open` fills the storage first and then
 * imports a fresh copy. Tests compare the live settings with what was stored.
 */
import { beforeEach, expect, test, vi } from 'vitest';

const stored = new Map<string, string>();
let full = false;
vi.stubGlobal('localStorage', {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem(key: string, value: string) {
    if (full) throw new DOMException('Full', 'QuotaExceededError');
    stored.set(key, value);
  },
});
beforeEach(() => vi.resetModules());

const open = (record?: string) => {
  stored.clear();
  if (record) stored.set('huvo-prompter', record);
  return import('./settings');
};

test('stored settings lie over the defaults, and unknown ones are kept', async () => {
  const { P, DEF, save } = await open('{"wpm":200,"later":1}');
  expect(P).toEqual({ ...DEF, wpm: 200, later: 1 });
  save('wpm');
  expect(JSON.parse(stored.get('huvo-prompter') ?? '')).toEqual(P);
});

test.each([
  ['{"lineLook":"band","lineBar":false}', { lineLook: 'arrow', lineBar: true }],
  ['{"size":40,"spacing":"wide","dirs":null}', { size: 9, spacing: 1.32, dirs: 'dim' }],
  ['not JSON', {}],
])('reads %s', async (record, expected) => {
  const { P, DEF } = await open(record);
  expect(P).toEqual({ ...DEF, ...expected });
});

// A rejected value leaves the current one, here the default: `'x'` keeps size 5. Numeric strings
// are parsed, so `'0.4567'` is rounded to 0.457.
test.each([
  ['size', 12, 9],
  ['size', 'x', 5],
  ['wpm', 20, 60],
  ['mark', '0.4567', 0.457],
  ['mark', 0.05, 0.1],
  ['mark', 'x', 0.33],
  ['spacing', 1.4, 1.32],
  ['count', 7, 3],
  ['count', '5', 5],
  ['countLen', 0, 3],
  ['lineBar', 0, false],
  ['lineColour', 'constructor', 'yellow'],
] as const)('%s set to %j becomes %j', async (key, value, expected) => {
  const { P, setSetting } = await open();
  // True means that the key is known, even if the value was rejected.
  expect(setSetting(key, value)).toBe(true);
  expect(P[key]).toBe(expected);
});

test('an unknown setting is refused', async () => {
  const { setSetting } = await open();
  expect(setSetting('constructor', 1)).toBe(false);
  expect(stored.size).toBe(0);
});

test('two windows keep each other’s changes', async () => {
  const first = await open();
  // A second module instance stands for the other window. `open` would clear the storage that both
  // must share.
  vi.resetModules();
  const second = await import('./settings');
  first.setSetting('voice', true);
  second.setSetting('size', 7);
  first.setSetting('wpm', 100);
  for (const { P, reload } of [first, second]) {
    reload();
    expect(P).toMatchObject({ voice: true, size: 7, wpm: 100 });
  }
});

test('changes that the storage refuses hold until the page is left', async () => {
  const { P, reload, setSetting } = await open('{"size":2}');
  full = true;
  setSetting('size', 7);
  // The storage still holds size 2, but `reload` lays the refused 7 over it.
  reload();
  expect(P.size).toBe(7);
  full = false;
  // The next successful save also writes the size that was held back.
  setSetting('wpm', 100);
  expect(JSON.parse(stored.get('huvo-prompter') ?? '')).toMatchObject({ size: 7, wpm: 100 });
});
