/**
 * Moving an item of the board by hand. The page can be drawn again at any moment of it, when another window changes the
 * board: nothing of the page is held on to, and each frame puts the marks of the drag on what is drawn by then.
 */
import { h } from '../../core/base/element';

/** How far a press moves, in px, before it is a drag and no tap. */
const SLACK = 6;
/** The page scrolls while the pointer is this near to its edge, by so much a frame, both in px. */
const EDGE = 64;
const STEP = 12;
/** How far the copy stands in from the left edge of the item, in px. */
const INDENT = 16;
/** The click that a release brings comes within this many ms. */
const CLICK = 400;

const liveBoard = (): HTMLElement | null => document.querySelector('.sb-page .sb-board');

const itemsOf = (board: HTMLElement): HTMLElement[] => [
  ...board.querySelectorAll<HTMLElement>(':scope > [data-id]'),
];

/** Of the strip alone: the last day's end has the heading of what follows under it. The handle stands at its left edge. */
const boxOf = (item: HTMLElement): DOMRect => (item.firstElementChild ?? item).getBoundingClientRect();

/**
 * Follows a press on a handle until it ends.
 * @param id the item's
 * @param onDrop gets the ids in their new order, where it is a new one
 */
export function drag(press: PointerEvent, id: string, onDrop: (order: string[]) => void): void {
  if (press.button !== 0 || !press.isPrimary) return;
  const over = new AbortController();
  const { signal } = over;
  const line = h('li', { class: 'sb-drop', 'aria-hidden': true });
  let ghost: HTMLElement | null = null;
  let y = press.clientY;
  let frame = 0;
  /** By Escape: the pointer is still down. */
  let cancelled = false;

  /** Marks the item, and the place between the others where it would land now. */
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

  /** Takes every mark of the drag away. */
  const clear = (): void => {
    cancelAnimationFrame(frame);
    ghost?.parentElement?.remove();
    line.remove();
    for (const item of document.querySelectorAll('.sb-moving')) item.classList.remove('sb-moving');
  };

  const drop = (): void => {
    // The board may have been drawn again since the last frame, without the line.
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
    if (!ghost && Math.abs(y - press.clientY) > SLACK) begin();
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

  // On the window, since the handle that was pressed may be gone by the next move.
  addEventListener('pointermove', move, { signal, passive: false });
  addEventListener('pointerup', release, { signal });
  addEventListener('pointercancel', cancel, { signal });
  addEventListener('keydown', onKey, { signal, capture: true });
  try {
    (press.target as Element).setPointerCapture(press.pointerId);
  } catch {
    // The listeners on the window hear of the pointer all the same, while it is over the page.
  }
}

/** The release of a drag is no tap on what lies under it. A press made after it is one. */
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
  setTimeout(stop, CLICK);
}
