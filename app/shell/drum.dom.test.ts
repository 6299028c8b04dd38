/*
 * Drives the drum through its `go` method, swipes, the wheel and arrow keys, and checks where it
 * stands and which turns it reports. Before each test, `build` puts a fresh drum of nine cards
 * into the page, and `turns` collects the `onSelect` calls. Tests that need another size or start
 * build again. The app's styles are loaded because some tests measure the cards as laid out.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { find } from '../../test/dom';
import '../styles.css';
import { sheet } from '../core/ui/sheet';
import { createRolodex, type Drum } from './drum';

const NAMES = ['Bookings', 'Crew', 'Equipment', 'Venues', 'Insurance', 'Me', 'Field', 'TC Notes', 'Settings'];

let turns: [place: number, direction: number][];
let drum: Drum;

const front = (): string | undefined => find('[role=tab][aria-selected=true] .tab-name').textContent;

function build(count = 9, start = 0): void {
  document.body.innerHTML = '<div id="app"><nav id="rolodex"></nav><div id="page"></div></div>';
  turns = [];
  const sections = Array.from({ length: count }, (_, i) => ({
    label: NAMES[i] ?? `Section ${i}`,
    icon: '📅',
  }));
  drum = createRolodex(find('#rolodex'), sections, {
    start,
    onSelect: (place, direction) => turns.push([place, direction]),
  });
}

// The drum never removes its document listeners, so the tests track and remove them.
const listening = vi.spyOn(document, 'addEventListener');
afterEach(() => {
  for (const [type, listener] of listening.mock.calls) document.removeEventListener(type, listener);
  listening.mockClear();
});
beforeEach(() => build());

test('the cards stand round the drum, the start place in front, and say where they are', () => {
  build(9, 1);
  expect(turns).toEqual([]);
  // Nine cards stand 40° apart, at a radius of 27 / tan 20° = 74.18, rounded to 74.
  expect(find('.ring').style.transform).toBe('translateZ(-74px) rotateX(40deg)');
  const cards = [...document.querySelectorAll<HTMLElement>('[role=tab]')];
  expect(cards[2]?.style.transform).toBe('rotateX(-80deg) translateZ(74px)');
  // The distance is counted the shorter way round: the last card is 7 places after the front one
  // but 2 before it, so it gets 2.
  expect(cards.map(card => card.dataset.d)).toEqual(['1', '0', '1', '2', '3', '4', '4', '3', '2']);
  expect(cards.filter(card => card.tabIndex === 0)).toEqual([cards[1]]);
  expect(cards[1]?.getAttribute('aria-label')).toBe('Crew, section 2 of 9');
  expect(cards[1]?.querySelector('.tab-no')?.textContent).toBe('02');
});

// `steps` is the ring's total rotation in cards, not reduced to one round. From 8 to 0 it goes on
// to 9, which is 360°, since returning to 0 would spin back past the other cards. From 0 to 5,
// five ahead is more than half of nine, so it turns four back.
test.each([
  { from: 0, to: 8, turn: [8, -1], steps: -1 },
  { from: 8, to: 0, turn: [0, 1], steps: 9 },
  { from: 0, to: 4, turn: [4, 1], steps: 4 },
  { from: 0, to: 5, turn: [5, -1], steps: -4 },
  { from: 3, to: 9, turn: [0, -1], steps: 0 },
  { from: 2, to: -1, turn: [8, -1], steps: -1 },
  { from: 2, to: 2, turn: undefined, steps: 2 },
])('from $from, going to $to turns the short way', ({ from, to, turn, steps }) => {
  build(9, from);
  drum.go(to);
  expect(turns).toEqual(turn ? [turn] : []);
  expect(find('.ring').style.transform).toBe(`translateZ(-74px) rotateX(${steps * 40}deg)`);
});

test.each([1, 2, 3, 4, 10, 14])('a drum of %i has its front card in place and full size', count => {
  build(count, count - 1);
  const card = find('[aria-selected=true]').getBoundingClientRect();
  const holder = find('.drum').getBoundingClientRect();
  // The ring is set back by the same radius that pushes the cards out, so the front card keeps its
  // 54 px.
  expect(card.height).toBeCloseTo(54, 1);
  expect(card.top + card.height / 2).toBeCloseTo(holder.top + holder.height / 2, 1);
  // From the last card, place 0 is one step forward at any size. A drum of one is already there,
  // so it reports nothing.
  drum.go(0);
  expect(turns).toEqual(count === 1 ? [] : [[0, 1]]);
});

test('neighbouring cards meet edge to edge', () => {
  const next = find('[data-d="1"]').getBoundingClientRect();
  const card = find('[data-d="0"]').getBoundingClientRect();
  expect(Math.abs(next.top - card.bottom)).toBeLessThan(1);
});

const pointer = (type: string, x: number, y: number, on: EventTarget = window): boolean =>
  on.dispatchEvent(
    new PointerEvent(type, {
      clientX: 200 + x,
      clientY: 100 + y,
      pointerId: 1,
      isPrimary: true,
      bubbles: true,
    }),
  );

// A turn needs more than 26 px upright or 40 px sideways. In the last path, 30 px down would be
// enough, but the 41 px to the left are more, so the swipe counts as sideways. The second move of
// the first path must not turn the drum again.
test.each([
  {
    path: [
      [10, -30],
      [10, -200],
    ],
    place: 1,
    why: 'up',
  },
  { path: [[0, 27]], place: 8, why: 'down' },
  { path: [[35, 5]], place: 0, why: 'too short' },
  { path: [[41, 5]], place: 8, why: 'right' },
  { path: [[-41, 30]], place: 1, why: 'left' },
])('a swipe turns the drum: $why', ({ path, place }) => {
  pointer('pointermove', 0, -90);
  const card = find('[data-d="0"]');
  pointer('pointerdown', 0, 0, card);
  for (const [x = 0, y = 0] of path) pointer('pointermove', x, y);
  pointer('pointerup', 0, 0);
  pointer('pointermove', 0, -90);
  expect(drum.index).toBe(place);
  // The browser's click after the release lands on the card that was pressed.
  card.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }));
  expect(drum.index).toBe(place);
  // `click()` has a `detail` of 0, like a click from the keyboard, so it gets through even after a
  // swipe.
  card.click();
  expect(drum.index).toBe(0);
});

test('a flick of the wheel turns one step and never scrolls the page', () => {
  const wheel = (deltaY: number, at: number): WheelEvent => {
    const event = new WheelEvent('wheel', { deltaY, bubbles: true, cancelable: true });
    // `timeStamp` is read-only, so override it to control the time between events.
    Object.defineProperty(event, 'timeStamp', { value: at });
    find('.drum').dispatchEvent(event);
    return event;
  };
  // The step at 1000 starts a rest of 380 ms, so the other four do nothing. They don't prolong it
  // either: at 1380 the wheel turns the drum again.
  const events = [1000, 1060, 1120, 1240, 1300].map(at => wheel(40, at));
  expect(drum.index).toBe(1);
  expect(events.every(event => event.defaultPrevented)).toBe(true);
  wheel(-40, 1380);
  expect(drum.index).toBe(0);
});

const pressKey = (on: Element, key: string, more: KeyboardEventInit = {}): boolean =>
  on.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more }));

test('arrow keys turn the drum, and the focus stays on the card in front', () => {
  find('[aria-selected=true]').focus();
  pressKey(document.activeElement ?? document.body, 'ArrowDown');
  expect(front()).toBe('Crew');
  expect(document.activeElement).toBe(find('[aria-selected=true]'));
  pressKey(document.body, 'ArrowLeft');
  expect(front()).toBe('Bookings');
});

test('arrow keys that belong to something else leave the drum alone', () => {
  find('#page').innerHTML = `
    <input id="text"><input type="range" id="range"><select id="list"></select><p contenteditable id="note">A</p>
    <button id="taken">A</button><input type="checkbox" id="tick">
    <div role="radiogroup">
      <button role="radio" id="first">1</button><button role="radio" disabled>2</button>
      <button role="radio" hidden>3</button><button role="radio" id="last">4</button>
    </div>`;
  find('#taken').addEventListener('keydown', event => event.preventDefault());
  for (const id of ['text', 'range', 'list', 'note', 'taken']) pressKey(find(`#${id}`), 'ArrowDown');
  pressKey(document.body, 'ArrowLeft', { altKey: true });

  find('#first').focus();
  // The disabled and the hidden button are skipped, and both ends wrap. A false from `pressKey`
  // means that the key's default action was prevented.
  for (const [key, lands] of [
    ['ArrowRight', 'last'],
    ['ArrowDown', 'first'],
    ['ArrowUp', 'last'],
  ] as const) {
    expect(pressKey(document.activeElement ?? document.body, key)).toBe(false);
    expect(document.activeElement?.id).toBe(lands);
  }
  expect(turns).toEqual([]);

  // A checkbox has no use for arrow keys, so there they still turn the drum.
  pressKey(find('#tick'), 'ArrowDown');
  expect(turns).toEqual([[1, 1]]);
});

test('under a sheet or anything else that covers the page, no key turns the drum', () => {
  const { close } = sheet('Form', 'Words');
  pressKey(document.body, 'ArrowDown');
  close();
  // The sheet is closed by now, so only `inert` can stop the second key press.
  find('#app').inert = true;
  pressKey(document.body, 'ArrowDown');
  expect(turns).toEqual([]);
});
