/*
 * Gives watchErrors a bare object as window and an EventTarget to listen on, dispatches made-up
 * error and rejection events, and compares the texts left in the ring.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { watchErrors } from './errors';

const page = new EventTarget();
const ring = (): string[] => window.__zarnErrors ?? [];
const happens = (type: string, what: object): boolean =>
  page.dispatchEvent(Object.assign(new Event(type), what));

beforeEach(() => vi.unstubAllGlobals());

test('the last five errors are kept, each once in a row', () => {
  vi.stubGlobal('window', {});
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  watchErrors();

  // Six lines get past the filters, so the sixth pushes this one out. The empty message is
  // skipped, the second TypeError repeats the line before it, and String() throws on
  // Object.create(null).
  happens('error', { message: 'Dropped,\n  as a sixth comes' });
  happens('error', { message: 'In a file', filename: 'https://zarn.example/assets/app-1.js?v=2', lineno: 7 });
  happens('error', { message: '' });
  for (const reason of [
    new TypeError('Failed'),
    new TypeError('Failed'),
    'a text',
    undefined,
    Object.create(null),
  ])
    happens('unhandledrejection', { reason });
  happens('error', { message: 'x'.repeat(300) });
  expect(ring()).toEqual([
    'In a file (app-1.js:7)',
    'TypeError: Failed',
    'Unhandled: a text',
    'Unhandled: undefined',
    'x'.repeat(200),
  ]);
});
