/** The cards that the sections here list, which stay quick to draw when there are a thousand of them. */
import { todayISO } from '../core/base/dates';
import { h } from '../core/base/element';
import type { Stored } from '../core/store/model';
import { currency } from '../core/store/queries';
import { empty } from '../core/ui/blocks';
import { fill } from '../core/ui/redraw';
import './cards.css';

/** With more cards than this on a page, each is laid out only when it comes near the window. */
const MANY = 200;

export type Cards = ReadonlyMap<string, HTMLElement>;

/**
 * Makes the cards of records, by their ids. A page is drawn again after every change of the data, and its cards stay:
 * only those that show something else than before are made again.
 * @param make shows the day, amounts of money and what it is handed. Whatever else it showed would grow old.
 */
export function keptCards<T extends Stored, More = undefined>(
  make: (record: T, more: More) => HTMLElement,
): (records: readonly T[], more?: (record: T) => More) => Cards {
  let kept = new Map<string, { shows: string; card: HTMLElement }>();
  return (records, more) => {
    const around = [todayISO(), currency()];
    const before = kept;
    kept = new Map(
      records.map(record => {
        const about = more?.(record) as More;
        const shows = JSON.stringify([record, about, around]);
        const its = before.get(record.id);
        return [record.id, its?.shows === shows ? its : { shows, card: make(record, about) }];
      }),
    );
    for (const { card } of kept.values()) card.classList.toggle('late', kept.size > MANY);
    return new Map([...kept].map(([id, { card }]) => [id, card]));
  };
}

/** Puts the cards of these records into a list, and leaves alone those that are in it already. */
export const listCards = (list: HTMLElement, cards: Cards, shown: Stored[]): void =>
  fill(
    list,
    shown.flatMap(({ id }) => cards.get(id) ?? []),
  );

/** A list to be searched letter by letter. */
export function cardList(cards: Cards): (shown: Stored[]) => HTMLElement {
  const list = h('ul', { class: 'list cards' });
  return shown => {
    listCards(list, cards, shown);
    return shown.length ? list : empty('No matches.');
  };
}
