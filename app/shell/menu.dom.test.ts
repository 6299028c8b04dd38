/*
 * Drives the side menu against the app's own page markup and stylesheet, through `openMenu`,
 * `closeMenu` and dispatched DOM events, and reads the outcome from focus, `inert`, `hidden` and
 * ARIA attributes. The menu module keeps its open state and listeners for as long as it is loaded,
 * so the tests share one menu and one document. Each test therefore starts from a closed menu with
 * the focus on the menu button, and undoes the changes it makes to the page itself.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { find } from '../../test/dom';
import '../styles.css';
import page from '../index.html?raw';
import { sheet } from '../core/ui/sheet';
import { versionLine } from './version-line';

// The menu module looks up its elements when it is imported.
document.body.replaceChildren(...new DOMParser().parseFromString(page, 'text/html').body.children);
/**
 * A static import would be hoisted above the line that fills the body, and the module's lookups
 * would then find no elements.
 */
const { closeMenu, isOpen, openMenu } = await import('./menu');

const focused = (): string | undefined => document.activeElement?.id;

// `closeMenu` returns at once when the menu is already closed, so the focus has to be set
// separately. The install button is hidden to keep the order of rows that the tests expect fixed.
beforeEach(() => {
  closeMenu();
  find('#installBtn').hidden = true;
  find('#menuBtn').focus();
});

/** Dispatches a keydown, and reports whether it reached the document and whether it was prevented. */
function pressKey(key: string, shiftKey = false): { heard: boolean; taken: boolean } {
  // This listener sits on the document in the bubble phase. The menu listens on the same document
  // in the capture phase, so a key that it stops there never gets this far.
  const page = vi.fn();
  document.addEventListener('keydown', page, { once: true });
  const event = new KeyboardEvent('keydown', { key, shiftKey, bubbles: true, cancelable: true });
  (document.activeElement ?? document.body).dispatchEvent(event);
  // `once` removes the listener only if it has run, so a swallowed key would leave it behind for
  // the next call.
  document.removeEventListener('keydown', page);
  return { heard: page.mock.calls.length > 0, taken: event.defaultPrevented };
}

test('it opens on its first listed row, over a page out of reach, and gives the focus back', () => {
  openMenu();
  expect(isOpen()).toBe(true);
  expect(focused()).toBe('helpBtn');
  expect(find('#app').inert).toBe(true);
  expect(find('#menuBtn').getAttribute('aria-expanded')).toBe('true');
  expect(pressKey('Escape')).toEqual({ heard: false, taken: true });
  expect(isOpen()).toBe(false);
  expect(find('#menuBack').hidden).toBe(true);
  expect(find('#app').inert).toBe(false);
  expect(focused()).toBe('menuBtn');
});

test('keys move round the close button and the listed rows, and no arrow reaches the page', () => {
  openMenu();
  // The list is a ring. Down from the last item gives index `length % length`, which is 0, the
  // close button. Up from index 0 gives -1, which `at(-1)` reads as the last item. ArrowRight is
  // taken but moves nothing.
  const moves: [key: string, shift: boolean, lands: string][] = [
    ['ArrowDown', false, 'displayBtn'],
    ['ArrowDown', false, 'cloudBtn'],
    ['Tab', false, 'menuClose'],
    ['Tab', true, 'cloudBtn'],
    ['ArrowDown', false, 'menuClose'],
    ['ArrowUp', false, 'cloudBtn'],
    ['ArrowUp', false, 'displayBtn'],
    ['ArrowRight', false, 'displayBtn'],
  ];
  for (const [key, shift, lands] of moves) {
    const { heard, taken } = pressKey(key, shift);
    expect([key, focused(), taken]).toEqual([key, lands, true]);
    if (key !== 'Tab') expect(heard).toBe(false);
  }
  // In the middle of the list, Tab is left to the browser.
  expect(pressKey('Tab').taken).toBe(false);
  // With no item focused the index is -1, and one step up would give -2, the last item but one.
  // `step` handles this case apart, so that ArrowUp enters the list at its end.
  find('#displayBtn').blur();
  pressKey('ArrowUp');
  expect(focused()).toBe('cloudBtn');
});

test('a row closes the menu first, so that its sheet gives the focus back to the menu button', () => {
  let opened: ReturnType<typeof sheet> | undefined;
  const open = (): void => {
    // The panel's capture listener has closed the menu before this listener on the row runs.
    expect(isOpen()).toBe(false);
    opened = sheet('Display', 'Words');
  };
  find('#displayBtn').addEventListener('click', open, { once: true });
  openMenu();
  find('#displayBtn').click();
  expect(find('#app').inert).toBe(true);
  // The sheet has made the app inert, so this call is refused.
  openMenu();
  expect(isOpen()).toBe(false);
  opened?.close();
  expect(focused()).toBe('menuBtn');
  expect(find('#app').inert).toBe(false);
});

test('only a whole tap beside it closes it', () => {
  // Takes separate start and end elements, so a press that slides off the panel, or onto it, can
  // be told from a tap that stays on the backdrop.
  const tap = (from: string, to: string): boolean => {
    openMenu();
    find(`#${from}`).dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
    find(`#${to}`).dispatchEvent(new MouseEvent('click', { bubbles: true }));
    return isOpen();
  };
  expect(tap('displayBtn', 'menuBack')).toBe(true);
  expect(tap('menuBack', 'menu')).toBe(true);
  expect(tap('menuBack', 'menuBack')).toBe(false);
});

test('for a walkthrough it is there to look at, also over a page out of reach', () => {
  // While this element is in the page, closing the menu must leave the app inert. Once it is
  // removed, the same open and close must release the app.
  const tour = document.createElement('div');
  tour.className = 'tour';
  document.body.append(tour);
  find('#app').inert = true;
  const before = document.activeElement;
  openMenu({ show: true });
  expect(isOpen()).toBe(true);
  expect(find('#menuBack').inert).toBe(true);
  expect(find('#menuBack').classList.contains('shown')).toBe(true);
  // With `show`, no key listener is added, so the arrow goes through to the page.
  expect(pressKey('ArrowDown').heard).toBe(true);
  closeMenu();
  expect(document.activeElement).toBe(before);
  expect(find('#app').inert).toBe(true);
  expect(find('#menuBack').inert).toBe(false);
  tour.remove();
  openMenu({ show: true });
  closeMenu();
  expect(find('#app').inert).toBe(false);
});

test('the page behind never scrolls, while a long menu does', () => {
  openMenu();
  // `dispatchEvent` returns false when a listener prevented the event, so false means that nothing
  // would scroll.
  const wheel = (id: string, deltaY: number, more: WheelEventInit = {}): boolean =>
    find(`#${id}`).dispatchEvent(
      new WheelEvent('wheel', { deltaY, bubbles: true, cancelable: true, ...more }),
    );
  expect(wheel('displayBtn', 50)).toBe(false);
  expect(wheel('displayBtn', 50, { ctrlKey: true })).toBe(true);
  // The margin makes the content taller than the panel. At scroll position 0 there is then room to
  // go down but not up, so only the downward wheel is let through.
  find('#menuVersion').style.marginTop = '5000px';
  expect(wheel('displayBtn', 50)).toBe(true);
  expect(wheel('displayBtn', -50)).toBe(false);
  expect(wheel('menuBack', 50)).toBe(false);
  find('#menuVersion').style.marginTop = '';
});

test('its foot tells the version, and the build once there is one', () => {
  openMenu();
  expect(find('#menuVersion').textContent).toBe('Zarn 1.5.2');
  expect(versionLine('1.5.2', '4d5e0ce')).toBe('Zarn 1.5.2 · build 4d5e0ce');
});
