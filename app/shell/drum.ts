/** The section drum, which shows the sections as cards on a cylinder. It turns by tap, swipe, wheel and keyboard. */
import { h } from '../core/base/element';
import { iconButton } from '../core/ui/components';
import { announce } from '../core/ui/messages';
import { haptic } from '../core/ui/prefs';
import { turnByArrowKeys } from './arrow-keys';

interface Card {
  label: string;
  icon: string;
}

interface DrumOptions {
  /** Called after every turn; the direction is 1 when the cards came up from below, -1 when they came down. */
  onSelect: (place: number, direction: 1 | -1) => void;
  start?: number;
}

export interface Drum {
  /** Turns to an index by the shorter way. Indexes wrap around. */
  go: (place: number) => void;
  readonly index: number;
}

/** A card's height in px. Keep it equal to the height in drum.css. */
const ITEM_H = 54;
/** The distance in px that a pointer must move to turn the drum. */
const SWIPE = { upright: 26, sideways: 40 };
/** One flick of a wheel fires many events, so ignore them for this many ms after a step. */
const WHEEL_REST = 380;

const twoDigits = (n: number): string => String(n).padStart(2, '0');

export function createRolodex(
  root: HTMLElement,
  sections: readonly Card[],
  { onSelect, start = 0 }: DrumOptions,
): Drum {
  const n = sections.length;
  const wrap = (place: number): number => ((place % n) + n) % n;
  const angle = 360 / n;
  // At this radius, adjacent cards touch. With fewer than three cards there is no such radius.
  const radius = n > 2 ? Math.round(ITEM_H / 2 / Math.tan(Math.PI / n)) : 0;

  let index = wrap(start);
  /**
   * The total steps turned. It isn't reduced modulo the card count, so that the animation always takes the short way.
   */
  let steps = index;

  const cards = sections.map(({ label, icon }, place) =>
    h(
      'button',
      {
        type: 'button',
        class: 'tab',
        role: 'tab',
        'aria-label': `${label}, section ${place + 1} of ${n}`,
        style: `transform: rotateX(${-place * angle}deg) translateZ(${radius}px)`,
        onclick: () => go(place),
      },
      h('span', { class: 'tab-ico', 'aria-hidden': true }, icon),
      h('span', { class: 'tab-name' }, label),
      h('span', { class: 'tab-no' }, twoDigits(place + 1)),
    ),
  );
  const ring = h('div', { class: 'ring' }, cards);
  const drum = h('div', { class: 'drum', role: 'tablist', 'aria-label': 'Sections' }, ring);
  const button = (mark: string, label: string, by: number): HTMLElement =>
    iconButton(mark, label, () => go(index + by), {
      class: `btn ghost icon drum-btn ${by < 0 ? 'up' : 'down'}`,
      title: label,
      'data-repeats': true,
    });

  function paint(): void {
    ring.style.transform = `translateZ(${-radius}px) rotateX(${steps * angle}deg)`;
    cards.forEach((card, place) => {
      const away = Math.abs(place - index);
      card.dataset.d = String(Math.min(away, n - away));
      card.setAttribute('aria-selected', String(place === index));
      card.tabIndex = place === index ? 0 : -1;
    });
  }

  function go(place: number): void {
    const target = wrap(place);
    if (target === index) return;
    const ahead = wrap(target - index);
    const length = ahead > n / 2 ? ahead - n : ahead;
    steps += length;
    index = target;
    const onCard = ring.contains(document.activeElement);
    paint();
    // The focused card is turning out of view, so move the focus to the new one.
    if (onCard) cards[index]?.focus({ preventScroll: true });
    haptic();
    announce(sections[index]?.label ?? '');
    onSelect(index, length > 0 ? 1 : -1);
  }

  paint();
  root.append(
    h(
      'div',
      { class: 'binder' },
      drum,
      n > 1 && [button('▲', 'Previous section', -1), button('▼', 'Next section', 1)],
    ),
  );
  const turn = (by: number): void => go(index + by);
  swipesTurn(drum, turn);
  wheelTurns(drum, turn);
  turnByArrowKeys(root, turn);

  return {
    go,
    get index() {
      return index;
    },
  };
}

/** One swipe turns the drum by one card, however long it is. */
function swipesTurn(drum: HTMLElement, turn: (by: number) => void): void {
  let turned = false;
  drum.addEventListener('pointerdown', press => {
    if (!press.isPrimary || press.button !== 0) return;
    turned = false;
    const end = new AbortController();
    const during = { signal: end.signal };
    // Listen on the window, because a mouse can leave the drum before it has moved far enough.
    window.addEventListener(
      'pointermove',
      move => {
        if (turned || move.pointerId !== press.pointerId) return;
        const down = move.clientY - press.clientY;
        const right = move.clientX - press.clientX;
        const upright = Math.abs(down) > SWIPE.upright && Math.abs(down) > Math.abs(right);
        if (!upright && Math.abs(right) <= SWIPE.sideways) return;
        turned = true;
        turn((upright ? down : right) < 0 ? 1 : -1);
      },
      during,
    );
    for (const over of ['pointerup', 'pointercancel'] as const)
      window.addEventListener(over, event => event.pointerId === press.pointerId && end.abort(), during);
  });
  // Swallow the click that ends a swipe, which would select the card under the pointer.
  // Keyboard clicks have `detail` 0.
  drum.addEventListener(
    'click',
    event => {
      if (turned && event.detail > 0) event.stopPropagation();
    },
    true,
  );
}

function wheelTurns(drum: HTMLElement, turn: (by: number) => void): void {
  let restsUntil = 0;
  drum.addEventListener(
    'wheel',
    event => {
      // Ctrl+wheel zooms the page.
      if (event.ctrlKey) return;
      event.preventDefault();
      // Horizontal scrolling turns the drum too.
      const by = Math.sign(event.deltaY || event.deltaX);
      if (!by || event.timeStamp < restsUntil) return;
      restsUntil = event.timeStamp + WHEEL_REST;
      turn(by);
    },
    { passive: false },
  );
}
