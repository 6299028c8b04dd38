/** Finds what a card points at, scrolls it into view, and places the card and the light beside it. */
import type { TourStep } from './step';

/** The space around the card, in px. */
const GAP = 16;
/** How much larger the light is than its target, on each side. */
const RIM = 8;
/** The least space between the light and the sides of the window, in px. Its frame is drawn there. */
const EDGE = 4;
/** A card with less height than this beside its target, in px, covers some of the target instead. */
const LEAST = 160;
/** The narrowest card that is placed at the side of its target, in px. */
const LEAST_WIDTH = 280;
/** The part of the window that a card leaves to a target that is too tall for it. */
const LEFT_TO_TARGET = 0.25;

/** The contents of a closed `<details>` still report client rects, so they are excluded by selector. */
const FOLDED = 'details:not([open]) > :not(summary)';

const first = (selector: string, root: ParentNode): Element | null => {
  try {
    return root.querySelector(selector);
  } catch {
    // A faulty selector costs only its own card.
    return null;
  }
};

/** Returns the element that a step points at. Null if none of its targets is on screen. */
export const findTarget = ({ target = [] }: TourStep, root: ParentNode): Element | null =>
  target
    .map(selector => first(selector, root))
    .find(element => element?.getClientRects().length && !element.closest(FOLDED)) ?? null;

interface Span {
  top: number;
  bottom: number;
}

/** The part of the window above an on-screen keyboard. */
function visible(): Span {
  const view = window.visualViewport;
  // A page that was zoomed into shows only a part of itself, and the card may be wider than that.
  if (!view || view.scale > 1.01) return { top: 0, bottom: innerHeight };
  return { top: view.offsetTop, bottom: view.offsetTop + view.height };
}

/** The card's height if nothing in it scrolled. */
const fullHeight = (card: HTMLElement): number => card.scrollHeight + card.offsetHeight - card.clientHeight;

/** Returns the height that a card can have above or below a target without covering it. */
function roomBeside({ top, bottom }: Span, screen: Span): { above: number; below: number } {
  return {
    above: Math.min(top, screen.bottom) - screen.top - 2 * GAP,
    below: screen.bottom - Math.max(bottom, screen.top) - 2 * GAP,
  };
}

/** Returns the width that a card can have to the left and to the right of an element. */
function roomAtSides(element: Element): { left: number; right: number } {
  const { left, right } = element.getBoundingClientRect();
  return { left: left - 2 * GAP, right: document.documentElement.clientWidth - right - 2 * GAP };
}

const fitsAtSide = (element: Element): boolean => {
  const { left, right } = roomAtSides(element);
  return Math.max(left, right) >= LEAST_WIDTH;
};

/** Makes a card narrow enough for the wider side of an element. Returns its left edge there. */
function moveToSide(card: HTMLElement, element: Element): number {
  const room = roomAtSides(element);
  card.style.maxWidth = `${Math.max(room.left, room.right)}px`;
  const { left, right } = element.getBoundingClientRect();
  return room.right >= room.left ? right + GAP : left - GAP - card.offsetWidth;
}

let extended: Element | null = null;

/** Takes back the extra room in a page or a sheet. */
export function removeExtraRoom(): void {
  extended?.classList.remove('tour-room');
  extended = null;
}

/**
 * Scrolls a target to where the card fits above or below it. In the middle of a short page or sheet it may fit nowhere. Extra
 * room at the end then lets the target scroll to the top, where the section bar makes way.
 */
export function scrollToTarget(target: Element, card: HTMLElement): void {
  const scroll = (block: ScrollLogicalPosition): void => {
    window.huvoShowNav?.(true);
    target.scrollIntoView({ block, inline: 'nearest', behavior: 'instant' });
  };
  const box = (): DOMRect => target.getBoundingClientRect();
  card.style.maxWidth = '';
  const fits = (): boolean => {
    const { above, below } = roomBeside(box(), visible());
    return fullHeight(card) <= Math.max(above, below);
  };
  scroll('nearest');
  if (fits()) return;
  scroll('start');
  if (fits() || fitsAtSide(target)) return;
  removeExtraRoom();
  extended = target.closest('.sheet-body, #page');
  if (!extended) return;
  extended.classList.add('tour-room');
  scroll('start');
  if (extended.id === 'page') window.scrollBy({ top: box().top - GAP, behavior: 'instant' });
}

/** Places the card and the light. Without a target, the card is in the middle and nothing is lit. */
export function placeCard(card: HTMLElement, light: HTMLElement, target: Element | null): void {
  const screen = visible();
  const free = screen.bottom - screen.top;
  const full = fullHeight(card);
  const put = (top: number, height: number, left?: number): void => {
    card.style.top = `${top}px`;
    card.style.left = left === undefined ? '' : `${left}px`;
    card.style.right = left === undefined ? '' : 'auto';
    card.style.maxHeight = `${height}px`;
    if (left === undefined) card.style.maxWidth = '';
  };
  const box = target?.getBoundingClientRect();
  setBox(light, box);
  if (!target || !box) {
    const height = Math.min(full, free - 2 * GAP);
    return put(screen.top + (free - height) / 2, height);
  }

  const { above, below } = roomBeside(box, screen);
  const isBelow = full <= below || (full > above && below >= above);
  const height = Math.min(full, isBelow ? below : above);
  const menu = target.closest('#menu');
  // Above or below one row, a card would hide the others.
  const fits = height >= Math.min(full, LEAST) && !(menu && fitsAtSide(menu));
  if (fits)
    return put(
      isBelow ? Math.max(box.bottom, screen.top) + GAP : Math.min(box.top, screen.bottom) - GAP - height,
      height,
    );
  const whole = menu ?? target;
  if (fitsAtSide(whole)) {
    const left = moveToSide(card, whole);
    const tall = Math.min(fullHeight(card), free - 2 * GAP);
    return put(Math.min(Math.max(box.top, screen.top + GAP), screen.bottom - GAP - tall), tall, left);
  }
  // The target is too tall. Its top says what it is, so cover its end.
  const top = Math.max(box.top, screen.top) + LEFT_TO_TARGET * free;
  const most = Math.min(full, screen.bottom - top - GAP);
  put(screen.bottom - GAP - most, most);
}

function setBox({ style }: HTMLElement, box: DOMRect | undefined): void {
  const px = (length: number): string => `${length}px`;
  // The target can be as wide as the window.
  const left = Math.max((box?.left ?? 0) - RIM, EDGE);
  const right = Math.min((box?.right ?? 0) + RIM, document.documentElement.clientWidth - EDGE);
  style.left = box ? px(left) : '50%';
  style.top = box ? px(box.top - RIM) : '50%';
  style.width = px(box ? right - left : 0);
  style.height = px(box ? box.height + 2 * RIM : 0);
}
