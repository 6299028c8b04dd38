import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { button, doubleClick, find, press, texts, until } from '../../../test/dom';
import { h } from '../../core/base/element';
import { lsGet, lsSet } from '../../core/store/device';
import { uncovered } from '../../core/ui/cover';
import { guardKeys } from '../../core/ui/key-guard';
import { toast } from '../../core/ui/messages';
import '../../styles.css';
import { runTour } from './run';
import { tourActive } from './seen';
import { tourSeen } from './seen';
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

test('going back to a card brings back the page that it explains', async () => {
  start([
    card('A', { before: () => put('a', 'b') }),
    card('B', { target: ['#b'] }),
    card('C', { before: () => put('c') }),
  ]);
  await shows('A');
  await press('Next');
  await shows('B');
  await press('Next');
  await shows('C');
  await press('Back');
  await shows('B');
  expect(texts('#page p')).toEqual(['a', 'b']);
});

test('a double tap on Next moves by one card', async () => {
  start([card('A'), card('B'), card('C')]);
  await shows('A');
  await doubleClick(button('Next'));
  await shows('B');
  await new Promise(resolve => setTimeout(resolve, 50));
  expect(title()).toBe('B');
});

test('after a click, Space and Enter press the button of the next card', async () => {
  guardKeys();
  start([card('A'), card('B'), card('C')]);
  await shows('A');
  await press('Next');
  await shows('B');
  await userEvent.keyboard(' ');
  await shows('C');
  await userEvent.keyboard('{Enter}');
  expect(tourActive()).toBe(false);
});

test('a card’s form saves when the user moves on, by Enter too, and can keep them on the card', async () => {
  const onNext = vi.fn<() => unknown>(() => false);
  start([
    card('A'),
    card('B', { body: () => [h('input', { 'aria-label': 'Name' }), h('input')], onNext }),
    card('C'),
  ]);
  await shows('A');
  await press('Next');
  await shows('B');
  expect(document.activeElement?.ariaLabel).toBe('Name');
  // In a box, the arrow keys move the cursor.
  await userEvent.keyboard('ab{ArrowLeft}{ArrowRight}{Enter}');
  expect([title(), onNext.mock.calls.length]).toEqual(['B', 1]);
  await press('Back');
  await shows('A');
  expect(onNext).toHaveBeenCalledOnce();
  onNext.mockImplementation(() => {
    throw new Error('Nothing to save');
  });
  await userEvent.keyboard('{ArrowRight}');
  await shows('B');
  await userEvent.keyboard('{Enter}');
  await shows('C');
  await userEvent.keyboard('{Escape}');
  expect(tourActive()).toBe(false);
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

test('the light stays on a target that the page renders again, wherever that puts it', async () => {
  put('a');
  start([card('A', { target: ['#a'] })]);
  await shows('A');
  const light = find('.tour-light');
  const lit = (): boolean => {
    const [at, target] = [light, find('#a')].map(element => element.getBoundingClientRect());
    return at!.top + 8 === target!.top && at!.height - 16 === target!.height;
  };
  await until(lit);
  put('new', 'a');
  expect(lit()).toBe(false);
  await until(lit);
});

test('Tab stays on the card, and the focus returns to where it was', async () => {
  const opener = h('button', null, 'Help');
  find('#page').append(opener);
  opener.focus();
  start([card('A'), card('B')]);
  await shows('A');
  expect(document.activeElement?.textContent).toBe('Next');
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement?.textContent).toBe('Skip');
  await userEvent.keyboard('{Enter}');
  expect(document.activeElement).toBe(opener);
});

test('a lock screen holds up the next card, and closes the menu that a card shows', async () => {
  const open = vi.fn(() => Promise.resolve());
  window.huvoMenu = { open, close() {}, isOpen: () => false };
  onTestFinished(() => {
    delete window.huvoMenu;
  });
  const before = vi.fn();
  start([card('A'), card('B', { before }), card('C', { menu: true })]);
  await shows('A');
  const lock = h('div', { class: 'lock' });
  document.body.append(lock);
  find<HTMLElement>('[type=submit]').click();
  await new Promise(resolve => setTimeout(resolve, 50));
  expect(before).not.toHaveBeenCalled();
  lock.remove();
  uncovered.emit();
  await shows('B');
  await press('Next');
  await shows('C');
  expect(open.mock.calls).toEqual([[{ show: true }]]);
  uncovered.emit();
  await until(() => open.mock.calls.length === 2);
});

test('a set-up whose end can’t be stored counts as seen in this window', async () => {
  start([card('A')], { remember: true });
  await shows('A');
  expect(tourSeen()).toBe(false);
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError');
  });
  onTestFinished(() => void vi.restoreAllMocks());
  await press('Skip');
  expect([tourSeen(), lsGet('huvo-tour')]).toEqual([true, null]);
});

const SIZES = [
  [320, 568],
  [390, 844],
  [844, 390],
  [1280, 800],
] as const;

test.each(SIZES)('at %i×%i, a card leaves its target in view', async (width, height) => {
  await page.viewport(width, height);
  const text = 'Explains what this is and what it does. '.repeat(4);
  const box = (id: string, tall: number): HTMLElement =>
    h('p', { id, style: `height: ${tall}px; margin: 0` });
  // The third fits only after the page has made room, and the last never does.
  find('#page').append(box('a', 60), box('b', height * 0.3), box('c', height * 0.3), box('d', height * 2));
  start(['a', 'b', 'c', 'd'].map(id => card(id, { text, target: [`#${id}`] })));
  for (const id of ['a', 'b', 'c', 'd']) {
    await shows(id);
    const at = find('.tour-card').getBoundingClientRect();
    const target = find(`#${id}`).getBoundingClientRect();
    const free = Math.max(at.top - Math.max(target.top, 0), Math.min(target.bottom, height) - at.bottom);
    expect(at.top).toBeGreaterThanOrEqual(0);
    expect(at.bottom).toBeLessThanOrEqual(height);
    if (id === 'd') expect(free).toBeGreaterThanOrEqual(height / 4 - 1);
    else expect(at.top >= target.bottom || at.bottom <= target.top, id).toBe(true);
    await press(id === 'd' ? 'Done' : 'Next');
  }
});

test.each([
  [390, 844],
  [844, 390],
])('toasts leave the buttons of a card free at %i × %i', async (width, height) => {
  await page.viewport(width, height);
  put('top', 'end');
  find('#end').style.cssText = 'position: fixed; inset: 0 0 100px';
  const overlap = (): boolean => {
    const foot = find('.tour-foot').getBoundingClientRect();
    return [...document.querySelectorAll('.toast')].some(note => {
      const { top, bottom } = note.getBoundingClientRect();
      return top < 0 || (top < foot.bottom && bottom > foot.top);
    });
  };
  start([card('Middle'), card('Low', { target: ['#end'] })]);
  await shows('Middle');
  toast('Quote marked sent');
  toast('Payment recorded');
  expect(overlap()).toBe(false);
  await press('Next');
  await shows('Low');
  expect(overlap()).toBe(false);
});

test('a toast doesn’t cover the button that a card explains', async () => {
  await page.viewport(390, 844);
  put('pay');
  find('#pay').style.cssText = 'position: fixed; bottom: 20px; height: 44px';
  start([card('Record a payment', { target: ['#pay'] })]);
  await shows('Record a payment');
  toast('Invoice marked sent');
  expect(find('.toast').getBoundingClientRect().bottom).toBeLessThan(
    find('#pay').getBoundingClientRect().top,
  );
  expect(find('.toast').getBoundingClientRect().bottom).toBeLessThan(
    find('.tour-card').getBoundingClientRect().top,
  );
});

test('on a phone held sideways, the card stands beside the menu', async () => {
  await page.viewport(844, 390);
  const row = (id: string): HTMLElement => h('p', { id, style: 'height: 60px; margin: 0' });
  const menu = h(
    'div',
    { id: 'menu', style: 'position: fixed; inset: 0 0 0 auto; width: 340px' },
    row('first'),
    h('div', { id: 'list' }, ['a', 'b', 'c', 'd'].map(row)),
  );
  document.body.append(menu);
  start([card('One row', { target: ['#first'] }), card('All rows', { target: ['#list'] })]);
  for (const title of ['One row', 'All rows']) {
    await shows(title);
    const { left, right, width } = find('.tour-card').getBoundingClientRect();
    expect(left).toBeGreaterThanOrEqual(0);
    expect(right).toBeLessThan(menu.getBoundingClientRect().left);
    expect(width).toBeGreaterThan(280);
    await press(title === 'All rows' ? 'Done' : 'Next');
  }
});
