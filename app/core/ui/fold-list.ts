/** A long list shows its first items, and the rest when asked. */
import type { Child } from '../base/element';
import { button } from './components';

/** The keys of the lists that are shown in full, so that a re-render keeps them open. */
const SHOW = new Set<string>();

/**
 * @param key identifies the list, such as "<booking id>:crew"
 * @param draw renders the visible items
 * @param redraw re-renders the page in place
 */
export function foldList<T>(
  key: string,
  items: T[],
  draw: (items: T[]) => Child,
  redraw: () => void,
  limit = 5,
): Child {
  // If only one item would be hidden, show it: the button needs as much room.
  if (items.length <= limit + 1) return draw(items);
  const all = SHOW.has(key);
  const turn = (): void => {
    if (all) SHOW.delete(key);
    else SHOW.add(key);
    redraw();
    // Collapsing a long list can leave its button above the viewport.
    if (all) document.querySelector(`[data-fk="${CSS.escape(key)}"]`)?.scrollIntoView({ block: 'nearest' });
  };
  return [
    draw(all ? items : items.slice(0, limit)),
    button(all ? 'Show fewer' : `Show all (${items.length})`, turn, 'ghost small', {
      'data-fk': key,
      'aria-expanded': String(all),
    }),
  ];
}
