import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { button, doubleClick, find, press, texts, until } from '../../../test/dom';
import { h } from '../../core/base/element';
import { lsSet } from '../../core/store/device';
import '../../styles.css';
import { runTour, tourActive } from './run';
import type { TourStep } from './step';

const title = (): string | undefined => texts('.tour h2')[0];
const shows = (wanted: string): Promise<unknown> => until(() => title() === wanted);
const place = (): string | undefined => texts('.tour-count')[0];
const card = (name: string, more: Partial<TourStep> = {}): TourStep => ({
  title: name,
  text: 'Text',
  ...more,
});

let stop: (() => void) | undefined;
const start = (...[steps, options]: Parameters<typeof runTour>): void =>
  void (stop = runTour(steps, options));

beforeEach(() => {
  stop?.();
  document.body.replaceChildren(h('div', { id: 'app' }, h('main', { id: 'page', tabIndex: -1 })));
  localStorage.clear();
  lsSet('huvo-terms', '1');
});

const put = (...ids: string[]): void => find('#page').replaceChildren(...ids.map(id => h('p', { id }, id)));

test('cards without their target are skipped and not counted, in both directions', async () => {
  put('a', 'c');
  start([
    card('A', { target: ['#gone', '#a'] }),
    card('B', { target: ['#b'] }),
    card('C', { target: ['#c'] }),
  ]);
  await shows('A');
  expect(place()).toBe('1 / 2');
  await press('Next');
  await shows('C');
  expect(place()).toBe('2 / 2');
  await press('Back');
  await shows('A');
  expect(button('Back').query()).toBeNull();
  await press('Next');
  await press('Done');
  expect(tourActive()).toBe(false);
  expect(find('#app').inert).toBe(false);
});

test('a double tap on Next moves by one card', async () => {
  start([card('A'), card('B'), card('C')]);
  await shows('A');
  await doubleClick(button('Next'));
  await shows('B');
  await new Promise(resolve => setTimeout(resolve, 50));
  expect(title()).toBe('B');
});

test('ending a walkthrough while a card is being prepared stops it there', async () => {
  let resolve = (): void => {};
  const promise = new Promise<void>(done => (resolve = done));
  const later = vi.fn();
  start([card('A'), card('B', { before: () => promise }), card('C', { before: later })]);
  await shows('A');
  await press('Next');
  await userEvent.keyboard('{Escape}');
  resolve();
  await new Promise(done => setTimeout(done, 50));
  expect(document.querySelector('.tour')).toBeNull();
  expect(later).not.toHaveBeenCalled();
});
