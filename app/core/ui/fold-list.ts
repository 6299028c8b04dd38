/** A long list shows its first items, and the rest when asked. */
import type { Child } from '../base/element';
import { button } from './blocks';

/** The lists shown in full, by their keys. A redraw leaves them open. */
const SHOW = new Set<string>();

/**
 * @param key names the list: "<booking id>:crew"
 * @param draw draws the items to show
 * @param redraw draws the page again in place
 */
export function foldList<T>(
  key: string,
  items: T[],
  draw: (items: T[]) => Child,
  redraw: () => void,
  limit = 5,
): Child {
  if (items.length <= limit) return draw(items);
  const all = SHOW.has(key);
  const turn = (): void => {
    if (all) SHOW.delete(key);
    else SHOW.add(key);
    redraw();
    // Where many lines went, the page has moved on below the list.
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
