/** Helpers that change a stripboard. Changes always apply to the stored board, never to a copy rendered earlier. */
import { changePart } from '../../core/store/database';
import type { Booking, Strip } from '../../core/store/model';
import { boardOf, isBreak, type BoardPlan, type ReadBoard } from '../board';

/**
 * Edits the stored board. `change` may replace `list` and `cast`, or return false if its strip no longer exists.
 * Returns whether the board was saved. A failure has already been reported to the user.
 */
export const saveBoard = (booking: Booking, change: (board: ReadBoard) => void | false): boolean =>
  changePart(booking.id, 'board', (_, stored) => {
    const board = boardOf(stored);
    return change(board) !== false && { list: board.list, cast: board.cast };
  });

/** Orders the strips by these ids. Strips not listed, such as those added in another window, go last. */
export function stripsInOrder(list: Strip[], ids: string[]): Strip[] {
  const left = new Map(list.map(strip => [strip.id, strip]));
  const ordered: Strip[] = [];
  for (const id of ids) {
    const strip = left.get(id);
    if (strip && left.delete(id)) ordered.push(strip);
  }
  return [...ordered, ...left.values()];
}

/** Swaps an entry with the one above (-1) or below (1). Returns the same array if it can't move. */
export function movedByOne(list: string[], entry: string, by: 1 | -1): string[] {
  const at = list.indexOf(entry);
  const other = list[at + by];
  if (at < 0 || other === undefined) return list;
  return list.map((its, place) => (place === at ? other : place === at + by ? entry : its));
}

/** Moves a strip to the end of a day, counted from 1. Day 0 or an unknown day makes it unscheduled. */
export function moveToDay(list: Strip[], id: string, day: number): Strip[] {
  const strip = list.find(its => its.id === id);
  if (!strip) return list;
  const others = list.filter(its => its !== strip);
  const end = others.filter(isBreak)[day - 1];
  const at = end ? others.indexOf(end) : others.length;
  return [...others.slice(0, at), strip, ...others.slice(at)];
}

/**
 * Inserts empty days after the last one, so that unscheduled strips stay unscheduled. Their ids follow from their number: if
 * two devices add the same day before they sync, it is one day.
 */
export function withDays(list: Strip[], length: number): Strip[] {
  const at = list.findLastIndex(isBreak) + 1;
  const taken = new Set(list.map(({ id }) => id));
  const added: Strip[] = [];
  for (let day = list.filter(isBreak).length + 1; added.length < length; day++)
    if (!taken.has(`day-${day}`)) added.push({ id: `day-${day}`, type: 'break' });
  return list.toSpliced(at, 0, ...added);
}

/** Returns the number of the day that holds a strip, or 0 if it is unscheduled. */
export const dayOfItem = (plan: BoardPlan, id: string): number =>
  plan.days.find(({ items }) => items.some(item => item.id === id))?.n ?? 0;
