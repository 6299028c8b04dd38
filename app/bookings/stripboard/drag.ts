/**
 * Dragging a strip. Another window can make the board re-render during a drag, so no element of the board is kept: each
 * frame looks up the current ones and marks them again.
 */
import { h } from '../../core/base/element';

/** How far the pointer must move, in px, before a tap becomes a drag. */
const DRAG_THRESHOLD = 6;
/** The page scrolls by STEP px per frame while the pointer is within EDGE px of its top or bottom. */
const EDGE = 64;
const STEP = 12;
/** How far the dragged copy is indented from the strip's left edge, in px. */
const INDENT = 16;
/** The click that follows pointerup fires within this many ms. */
const CLICK_WAIT_MS = 400;

const liveBoard = (): HTMLElement | null => document.querySelector('.sb-page .sb-board');

const itemsOf = (board: HTMLElement): HTMLElement[] => [
  ...board.querySelectorAll<HTMLElement>(':scope > [data-id]'),
];

/** Measures a strip by its handle, because the last break's element also contains the "Not scheduled yet" heading. */
const boxOf = (item: HTMLElement): DOMRect => (item.firstElementChild ?? item).getBoundingClientRect();

/**
 * Tracks a pointerdown on a handle until the pointer is released.
 * @param id the id of the dragged strip
 * @param onDrop called with the ids in their new order, only if the order changed
 */
export function drag(press: PointerEvent, id: string, onDrop: (order: string[]) => void): void {
  if (press.button !== 0 || !press.isPrimary) return;
  const over = new AbortController();
  const { signal } = over;
  const line = h('li', { class: 'sb-drop', 'aria-hidden': true });
  let ghost: HTMLElement | null = null;
  let y = press.clientY;
  let frame = 0;
  /** True once Escape has cancelled the drag. The pointer is still down then, so its release must be ignored. */
  let cancelled = false;

  /** Marks the dragged strip and moves the drop line to where it would land. */
  const place = (): void => {
    const board = liveBoard();
    if (!board) return;
    const items = itemsOf(board);
    items.find(item => item.dataset.id === id)?.classList.add('sb-moving');
    const next = items.find(item => {
      if (item.dataset.id === id) return false;
      const { top, height } = boxOf(item);
      return top + height / 2 > y;
    });
    if (line.parentElement !== board || line.nextElementSibling !== (next ?? null))
      board.insertBefore(line, next ?? null);
  };

  const scroll = (): void => {
    const bar = document.getElementById('rolodex')?.getBoundingClientRect().bottom ?? 0;
    const by = y < Math.max(0, bar) + EDGE ? -STEP : y > innerHeight - EDGE ? STEP : 0;
    const { scrollY } = window;
    if (by) window.scrollBy({ top: by, behavior: 'instant' });
    if (window.scrollY !== scrollY || !line.isConnected) place();
    frame = requestAnimationFrame(scroll);
  };

  const begin = (): void => {
    const item = liveBoard()?.querySelector<HTMLElement>(`:scope > [data-id="${CSS.escape(id)}"]`);
    if (!item) return;
    const { width } = item.getBoundingClientRect();
    const { left, top, height } = boxOf(item);
    ghost = item.cloneNode(true) as HTMLElement;
    delete ghost.dataset.id;
    ghost.classList.add('sb-ghost');
    ghost.inert = true;
    ghost.style.cssText = `left:${left + INDENT}px;top:${top}px;width:${width - INDENT}px;height:${height}px`;
    document.body.append(h('div', { class: 'sb-dragging' }, ghost));
    frame = requestAnimationFrame(scroll);
  };

  /** Removes the dragged copy, the drop line and the highlight. */
  const clear = (): void => {
    cancelAnimationFrame(frame);
    ghost?.parentElement?.remove();
    line.remove();
    for (const item of document.querySelectorAll('.sb-moving')) item.classList.remove('sb-moving');
  };

  const drop = (): void => {
    // A re-render since the last frame may have removed the drop line.
    place();
    const rows = [...(liveBoard()?.children ?? [])] as HTMLElement[];
    const drawn = rows.flatMap(({ dataset }) => dataset.id ?? []);
    const order = rows.flatMap(row =>
      row === line ? id : row.dataset.id === id ? [] : (row.dataset.id ?? []),
    );
    clear();
    if (order.some((its, at) => its !== drawn[at])) onDrop(order);
  };

  const ofPress =
    (operation: (event: PointerEvent) => void) =>
    (event: PointerEvent): void => {
      if (event.pointerId === press.pointerId) operation(event);
    };
  const move = ofPress(event => {
    y = event.clientY;
    if (!ghost && Math.abs(y - press.clientY) > DRAG_THRESHOLD) begin();
    if (!ghost || cancelled) return;
    event.preventDefault();
    ghost.style.transform = `translateY(${y - press.clientY}px)`;
    place();
  });
  const release = ofPress(() => {
    over.abort();
    if (!ghost) return;
    swallowClick();
    if (!cancelled) drop();
  });
  const cancel = ofPress(() => {
    over.abort();
    clear();
  });
  const onKey = (event: KeyboardEvent): void => {
    if (event.key !== 'Escape' || !ghost || cancelled) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    cancelled = true;
    clear();
  };

  // Listen on the window, because a re-render may remove the handle.
  addEventListener('pointermove', move, { signal, passive: false });
  addEventListener('pointerup', release, { signal });
  addEventListener('pointercancel', cancel, { signal });
  addEventListener('keydown', onKey, { signal, capture: true });
  try {
    (press.target as Element).setPointerCapture(press.pointerId);
  } catch {
    // Without capture, the window's listeners still get the events while the pointer is over the page.
  }
}

/** Blocks the click that follows the end of a drag. A new pointerdown or keydown lifts the block. */
function swallowClick(): void {
  const over = new AbortController();
  const how = { signal: over.signal, capture: true };
  const stop = (): void => over.abort();
  addEventListener(
    'click',
    event => {
      event.preventDefault();
      event.stopPropagation();
      stop();
    },
    how,
  );
  addEventListener('pointerdown', stop, how);
  addEventListener('keydown', stop, how);
  setTimeout(stop, CLICK_WAIT_MS);
}
