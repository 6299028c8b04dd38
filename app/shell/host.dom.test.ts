/*
 * Runs startHost in a browser page with made-up sections that write their renders and cleanups to
 * one shared log, whose order tells what was drawn and when. start() puts a new host on the page
 * and bar set up before each test, and later steps go through the functions it sets on window,
 * which belong to the latest host. Store notices, pointer events and keys then trigger redraws or
 * hold them back.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { h } from '../core/base/element';
import { OPEN_TAB } from '../core/keys';
import { emit, redraw, touch, update, type Reason } from '../core/store/database';
import type { Section, SectionId } from '../core/ui/section';
import { startHost } from './host';
import type { SectionEntry } from './sections';

/** The renders and cleanups so far, in order. */
let log: string[];
let page: HTMLElement;
let bar: HTMLElement;
let onNotice: () => void;

const section = (id: string, more: Partial<Section> = {}): Section => ({
  id: id as SectionId,
  label: id,
  icon: '',
  // The card gets an input with a known value, a button that logs its click, and 3000 px of height
  // so that the window can scroll.
  render: card => {
    log.push(id);
    card.append(
      h('input', { 'aria-label': 'Note', value: 'stored' }),
      h('button', { type: 'button', onclick: () => log.push('click') }, 'Tick'),
      h('div', { style: 'height: 3000px' }),
    );
    return () => log.push(`end ${id}`);
  },
  ...more,
});
const entry = (id: string, load: SectionEntry['load'] = () => section(id)): SectionEntry => ({
  id: id as SectionId,
  label: id,
  icon: '',
  load,
});

/** Starts the host, and waits until the first section is rendered. */
async function start(sections: SectionEntry[]): Promise<void> {
  startHost({ page, bar, sections, onNotice });
  await window.huvoGo?.(window.huvoPage?.() ?? 0);
}
const go = (target: string | number): Promise<void> | undefined => window.huvoGo?.(target as SectionId);
const shown = (): string | null | undefined => page.querySelector('section')?.getAttribute('aria-label');
/** Waits one task, by which time all microtasks have run. */
const settled = (): Promise<void> => new Promise(resolve => setTimeout(resolve));
const frames = (): Promise<void> =>
  new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(() => resolve())));

beforeEach(() => {
  log = [];
  // Hosts of earlier tests go on calling the mock they were given, so a shared one would count
  // their notices too.
  onNotice = vi.fn();
  localStorage.removeItem(OPEN_TAB);
  page = h('main', { tabIndex: -1 });
  bar = h('nav', { style: 'position: sticky; top: 0; height: 50px; overflow: clip' });
  document.body.replaceChildren(bar, page);
  window.scrollTo(0, 0);
});
afterEach(() => {
  // A fake clock left on would keep settled() in the next test waiting for a timer that never
  // fires.
  vi.useRealTimers();
  // A host can't be stopped, but it renders nothing once its card is gone.
  page.replaceChildren();
  document.body.replaceChildren();
});

describe('showing a section', () => {
  // The place is parsed and clamped to 0 to 2: '12' becomes 2, '-3' becomes 0, and text without a
  // number gives NaN, which falls back to 0. The first section is shown with a dir of 0, hence
  // without the fade.
  test.each([
    ['1', 'crew'],
    ['12', 'venues'],
    ['-3', 'bookings'],
    ['no number', 'bookings'],
  ])('a stored place of %j starts on %s', async (stored, id) => {
    localStorage.setItem(OPEN_TAB, stored);
    await start(['bookings', 'crew', 'venues'].map(its => entry(its)));
    expect([shown(), window.huvoPage?.()]).toEqual([id, id]);
    expect(page.querySelector('.fade-in')).toBeNull();
  });

  test('by its id or its place; an unknown one is the first, and the open one is not re-rendered', async () => {
    await start(['bookings', 'crew', 'venues'].map(its => entry(its)));
    await go('crew');
    await go(1);
    expect(log).toEqual(['bookings', 'end bookings', 'crew']);
    expect([localStorage.getItem(OPEN_TAB), page.querySelectorAll('.fade-in').length]).toEqual(['1', 1]);
    // findIndex gives -1 for an unknown id, which huvoGo raises to 0. A number isn't raised, so
    // the -1 below reaches the drum and comes out as the last section.
    await go('nowhere');
    expect(shown()).toBe('bookings');
    await go(-1);
    expect(shown()).toBe('venues');
  });

  test('the latest choice wins over one still loading, which is kept for later', async () => {
    let arrive: (crew: Section) => void = () => {};
    const load = vi.fn(() => new Promise<Section>(resolve => (arrive = resolve)));
    await start([entry('bookings'), entry('crew', load), entry('venues')]);
    // Not awaited, since this load ends only when arrive() is called. The place changes at once,
    // while the old card stays until the new section is there.
    void go('crew');
    expect([shown(), window.huvoPage?.()]).toEqual(['bookings', 'crew']);
    // A change made while a section loads is rendered with that section.
    touch();
    await go('venues');
    // By now venues has raised the token, so this late arrival draws nothing. fetchOnce still
    // keeps the section, and the second go('crew') needs no further load.
    arrive(section('crew'));
    await settled();
    expect(log).toEqual(['bookings', 'end bookings', 'venues']);
    await go('crew');
    expect([shown(), load.mock.calls.length]).toEqual(['crew', 1]);
  });

  test('after a failed load the one on screen is re-rendered, and a tap on the card tries again', async () => {
    const error = vi.spyOn(console, 'error').mockReturnValue();
    const load = vi.fn<() => Promise<Section>>().mockRejectedValueOnce(new Error('Offline'));
    load.mockResolvedValue(section('crew'));
    await start([entry('bookings'), entry('crew', load)]);
    const failing = go('crew');
    // The redraw for this change is skipped while loading is true. The failed load makes up for it
    // with one redraw, so the log gains a single 'end bookings', 'bookings' pair.
    touch();
    await failing;
    await settled();
    expect(document.querySelector('.toast')?.textContent).toBe(
      'That section could not be loaded. Check the connection and try again.',
    );
    expect(log).toEqual(['bookings', 'end bookings', 'bookings']);
    touch();
    await settled();
    expect(log).toHaveLength(5);

    bar.querySelector<HTMLElement>('[aria-selected=true]')?.click();
    await expect.poll(() => shown()).toBe('crew');
    expect(error).toHaveBeenCalledOnce();
  });

  test('one opened by a button of another takes the keyboard along', async () => {
    await start(['bookings', 'crew'].map(its => entry(its)));
    page.querySelector('button')?.focus();
    await go('crew');
    // The focused button went with its card, so the host moves the focus to the page, which can
    // take it because of its tabIndex of -1.
    expect(document.activeElement).toBe(page);
  });

  test('a section opened from deep in another one starts at its top', async () => {
    await start([entry('bookings'), entry('crew')]);
    window.scrollTo(0, 1000);
    await go('crew');
    expect(page.getBoundingClientRect().top).toBeGreaterThanOrEqual(50);
  });
});

describe('drawing again', () => {
  const SECTIONS = [
    entry('bookings'),
    entry('field', () => section('field', { static: true })),
    entry('settings'),
  ];

  // Notices in a row are merged into one draw, whereas onNotice runs for each of them. A status is
  // drawn in settings only, and a static section isn't drawn again at all.
  test.each<[string, Reason, draws: number]>([
    ['bookings', 'data', 1],
    ['bookings', 'stored', 1],
    ['bookings', 'status', 0],
    ['settings', 'status', 1],
    ['field', 'data', 0],
  ])('%s after three notices of %s: %s times', async (id, reason, draws) => {
    await start(SECTIONS);
    await go(id);
    log = [];
    vi.mocked(onNotice).mockClear();
    for (let notice = 0; notice < 3; notice++) emit(reason);
    await settled();
    expect(log.filter(its => its === id)).toHaveLength(draws);
    expect(onNotice).toHaveBeenCalledTimes(3);
  });

  test('keeps the scroll position and typed text, except after a "stored" notification', async () => {
    await start(SECTIONS);
    const box = (): HTMLInputElement => page.querySelector('input') ?? h('input');
    await userEvent.fill(box(), 'typed');
    window.scrollTo(0, 700);
    const first = box();
    touch();
    await settled();
    expect(box()).not.toBe(first);
    expect([box().value, document.activeElement === box(), window.scrollY]).toEqual(['typed', true, 700]);
    redraw();
    await settled();
    expect([box().value, document.activeElement === box(), window.scrollY]).toEqual(['stored', true, 700]);
  });

  // A dispatched pointerup causes no click, so the tests call click() themselves.
  const press = (type: string): void =>
    void page.querySelector('button')?.dispatchEvent(new PointerEvent(type, { bubbles: true }));

  test('waits for the click of a press, or 700 ms', async () => {
    await start(SECTIONS);
    log = [];
    vi.useFakeTimers();
    const change = async (): Promise<void> => {
      update(() => {});
      // settled() would hang on the fake clock, so a microtask is awaited instead.
      await Promise.resolve();
    };
    press('pointerdown');
    await change();
    vi.advanceTimersByTime(200);
    expect(log).toEqual([]);
    press('pointerup');
    page.querySelector('button')?.click();
    await vi.advanceTimersByTimeAsync(1);
    // Had the redraw come before the click, the pressed button would have been removed under the
    // pointer and its click lost.
    expect(log).toEqual(['click', 'end bookings', 'bookings']);

    log = [];
    press('pointerdown');
    await change();
    await vi.advanceTimersByTimeAsync(699);
    expect(log).toEqual([]);
    await vi.advanceTimersByTimeAsync(2);
    expect(log).toEqual(['end bookings', 'bookings']);
    // After 700 ms, a press no longer delays re-rendering.
    await change();
    expect(log).toHaveLength(4);
    press('pointerup');
  });

  test('waits for the release of a press that the page was too busy to handle', async () => {
    await start(SECTIONS);
    log = [];
    vi.useFakeTimers();
    press('pointerdown');
    // Moves the clock past the 700 ms without running the timers, as when a blocked page gets to
    // its events late.
    vi.setSystemTime(Date.now() + 900);
    update(() => {});
    await Promise.resolve();
    expect(log).toEqual([]);
    press('pointerup');
    page.querySelector('button')?.click();
    await vi.advanceTimersByTimeAsync(1);
    expect(log).toEqual(['click', 'end bookings', 'bookings']);
  });

  test('waits for the click of the Space key', async () => {
    await start(SECTIONS);
    log = [];
    page.querySelector('button')?.focus();
    await userEvent.keyboard('{ >}');
    touch();
    await settled();
    expect(log).toEqual([]);
    await userEvent.keyboard('{/ }');
    await expect.poll(() => log).toEqual(['click', 'end bookings', 'bookings']);
  });

  test('waits while the list of a select is open', async () => {
    await start(SECTIONS);
    const select = h('select');
    // Added by the test and not by render, so it is gone as soon as the card is drawn again.
    page.querySelector('section')?.append(select);
    select.dispatchEvent(new PointerEvent('pointerdown'));
    select.focus();
    // The list of a select stays open after the pointer is released, so this must not let the
    // redraw through.
    press('pointerup');
    touch();
    await settled();
    expect(select.isConnected).toBe(true);
    select.dispatchEvent(new Event('change'));
    await expect.poll(() => select.isConnected).toBe(false);
  });

  test('waits for a word that an input method is putting together', async () => {
    await start(SECTIONS);
    const box = page.querySelector('input');
    box?.select();
    await cdp().send('Input.imeSetComposition', { text: 'さ', selectionStart: 1, selectionEnd: 1 });
    touch();
    await settled();
    expect(page.querySelector('input')).toBe(box);
    await cdp().send('Input.insertText', { text: '三' });
    await expect.poll(() => page.querySelector('input')).not.toBe(box);
    expect(page.querySelector('input')?.value).toBe('三');
  });
});

test('the section bar slides away on the way down, and comes back on the way up', async () => {
  await start([entry('bookings')]);
  const tuckedAt = async (y: number): Promise<boolean> => {
    window.scrollTo(0, y);
    await frames();
    return bar.classList.contains('tucked');
  };
  // Moves of 6 px, up to 494 or down to 493, change nothing; 487 is 13 px above the turn at 500
  // and brings the bar back.
  expect(await tuckedAt(500)).toBe(true);
  expect(await tuckedAt(494)).toBe(true);
  expect(await tuckedAt(487)).toBe(false);
  expect(await tuckedAt(493)).toBe(false);
  // The bar is held for 600 ms, which two frames can exceed on a busy machine.
  vi.useFakeTimers({ toFake: ['performance'] });
  // Only the performance clock stands still, so the frames in tuckedAt still come. Without the
  // hold, going down from 493 to 600 would tuck the bar.
  window.huvoShowNav?.(true);
  expect(await tuckedAt(600)).toBe(false);
  expect(document.documentElement.style.scrollPaddingTop).toBe('62px');
});
