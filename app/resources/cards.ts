/** Caches the cards of list pages, so that re-rendering stays fast with a thousand records. */
import { todayISO } from '../core/base/dates';
import { h } from '../core/base/element';
import type { Stored } from '../core/store/model';
import { currency } from '../core/store/queries';
import { empty } from '../core/ui/components';
import { guarded } from '../core/ui/guarded';
import { updateChildren } from '../core/ui/redraw';
import './cards.css';

/** Above this many cards, each is laid out only when it is near the viewport. */
const MANY = 200;

export type CardsById = ReadonlyMap<string, HTMLElement>;

/**
 * Returns a function that renders records as cards, keyed by id. Pages re-render after every data change, so a card is
 * reused unless its record, its `more` value, today's date or the currency changed. `make` must not depend on anything
 * else, or its card will go stale.
 * @param edit opens the form of a record whose card can't be rendered
 */
export function keptCards<T extends Stored & { name?: string }, More = undefined>(
  make: (record: T, more: More) => HTMLElement,
  edit: (record: T) => void,
): (records: readonly T[], more?: (record: T) => More) => CardsById {
  let kept = new Map<string, { shows: string; card: HTMLElement }>();
  return (records, more) => {
    const around = [todayISO(), currency()];
    const before = kept;
    kept = new Map(
      records.map(record => {
        const about = more?.(record) as More;
        const shows = JSON.stringify([record, about, around]);
        const its = before.get(record.id);
        if (its?.shows === shows) return [record.id, its];
        const card = guarded(record.name, () => make(record, about), { tag: 'li', open: () => edit(record) });
        return [record.id, { shows, card }];
      }),
    );
    for (const { card } of kept.values()) card.classList.toggle('late', kept.size > MANY);
    return new Map([...kept].map(([id, { card }]) => [id, card]));
  };
}

/** Fills `list` with the cards of the `shown` records, without moving the cards that are already in place. */
export const listCards = (list: HTMLElement, cards: CardsById, shown: Stored[]): void =>
  updateChildren(
    list,
    shown.flatMap(({ id }) => cards.get(id) ?? []),
  );

/** Returns a function that shows a subset of the cards in one reused list, cheap enough to call on every keystroke. */
export function cardList(cards: CardsById): (shown: Stored[]) => HTMLElement {
  const list = h('ul', { class: 'list cards' });
  return shown => {
    listCards(list, cards, shown);
    return shown.length ? list : empty('No matches.');
  };
}
