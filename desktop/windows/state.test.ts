/*
 * Checks that saved window bounds are used only if whole and on a display, and that damaged state
 * or a failed write throws nothing. Tests that use the shared state file write it first, so their
 * order doesn't matter.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Display } from 'electron';
import { afterAll, expect, test } from 'vitest';
import { readState, saveState, usableBounds } from './state';

const folder = mkdtempSync(join(tmpdir(), 'zarn-state-'));
const file = join(folder, 'desktop-state.json');
afterAll(() => rmSync(folder, { recursive: true }));

const displays = [
  { workArea: { x: 0, y: 25, width: 1600, height: 900 } },
  { workArea: { x: -1280, y: 0, width: 1280, height: 720 } },
] as Display[];

// With the tolerance of 20, the first display takes x from -20, y from 5, right edges up to 1620
// and bottoms up to 945, so 825 + 800 = 1625 fails.
test.each([
  [{ x: 100, y: 100, width: 1240, height: 700 }, true],
  [{ x: -15, y: 10, width: 1630, height: 930 }, true],
  [{ x: -25, y: 25, width: 800, height: 600 }, false],
  [{ x: 0, y: 0, width: 800, height: 600 }, false],
  [{ x: 825, y: 25, width: 800, height: 600 }, false],
  [{ x: 0, y: 350, width: 800, height: 600 }, false],
  [{ x: -1280, y: 0, width: 1280, height: 720 }, true],
  [{ x: 100.5, y: 100, width: 800, height: 600 }, false],
  [{ x: '100', y: 100, width: 800, height: 600 }, false],
  [{ x: 100, y: 100 }, false],
  [null, false],
])('saved bounds %j are used: %s', (bounds, used) => {
  expect(usableBounds({ bounds } as never, displays)).toEqual(used ? bounds : null);
});

// Some of these parse but aren't plain objects; the cut-off one makes JSON.parse throw.
test.each(['null', '[1]', '7', '{"bounds":', ''])('a state file with %j counts as empty', text => {
  writeFileSync(file, text);
  expect(readState(file)).toEqual({});
});

test('saving keeps what it does not change, and may fail', () => {
  writeFileSync(file, '{"later":1,"maximized":true}');
  saveState(file, { maximized: false });
  expect(readFileSync(file, 'utf8')).toBe('{"later":1,"maximized":false}');
  // The folder doesn't exist, so the write throws and saveState swallows it.
  saveState(join(folder, 'missing/state.json'), { maximized: true });
  expect(readState(join(folder, 'missing/state.json'))).toEqual({});
});
