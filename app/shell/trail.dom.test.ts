import { beforeEach, expect, test } from 'vitest';
import { h } from '../core/base/element';
import { leavingPage } from '../core/ui/pages';
import { noteArrival, goBack, goForward, pagesBefore, startTrail } from './trail';

const MONTH = 'bookings month';
let current: string;
let deleted: Set<string>;
let holder: HTMLElement;

const show = (key: string): void => {
  leavingPage.emit();
  current = key;
};
const before = (): string[] => pagesBefore().map(({ key }) => key);

beforeEach(() => {
  current = MONTH;
  deleted = new Set();
  holder = h('div');
  document.body.replaceChildren(holder);
  startTrail(holder, () => {
    const key = current;
    return { section: 'bookings', key, exists: () => !deleted.has(key), open: () => show(key) };
  });
});

/** Each step is a page, or a way and a page. */
test.each([
  ['pages that were opened', 'day, job', 'day'],
  ['no page that its own button left', 'day, job, up day', ''],
  ['what came before a page that was never opened', 'gear, job, up day', 'gear'],
  ['each page once, however often two lead to each other', 'job, venue, job, venue, job, venue', 'venue job'],
  ['no section that the drum only passed', 'turned crew, turned gear, turned me', ''],
])('Back leads to %s', (_, steps, expected) => {
  for (const step of steps.split(', ')) {
    const [page = '', way = 'opened'] = step.split(' ').reverse();
    show(page);
    noteArrival(way as Parameters<typeof noteArrival>[0]);
  }
  expect(before().join(' ')).toBe(`${MONTH} ${expected}`.trim());
});

test('Back passes over a page that was deleted, and Forward returns', async () => {
  for (const page of ['venue', 'job', 'sheet']) {
    show(page);
    noteArrival('opened');
  }
  deleted.add('job');
  await goBack();
  expect([current, before()]).toEqual(['venue', [MONTH]]);
  await goForward();
  expect([current, before()]).toEqual(['sheet', [MONTH, 'venue']]);
});

test('Back leads on from its target, even if another page is shown in its place', async () => {
  for (const page of ['venue', 'job', 'sheet']) {
    show(page);
    noteArrival('opened');
  }
  deleted.add('job');
  window.huvoGo = () => Promise.resolve(show('venues'));
  await goBack();
  delete window.huvoGo;
  expect([current, before()]).toEqual(['venues', [MONTH]]);
});

test('a page that grew at its top and loads late comes back with the same line in place', async () => {
  const lines = (from: number): HTMLElement[] =>
    Array.from({ length: 40 }, (_, at) =>
      h('p', { 'data-id': String(from + at), style: 'height: 100px; margin: 0' }, String(from + at)),
    );
  holder.append(...lines(0));
  window.scrollTo(0, 1500);
  const top = (): number | undefined => document.querySelector('[data-id="20"]')?.getBoundingClientRect().top;
  const placed = top();
  show('job');
  holder.replaceChildren('Short');
  noteArrival('opened');

  await goBack();
  holder.replaceChildren(...lines(-3));
  await expect.poll(top).toBe(placed);
});
