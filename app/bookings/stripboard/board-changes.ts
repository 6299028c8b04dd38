/** How every change of a stripboard is written: over the board as it is stored now, whatever a page drew earlier. */
import { byId, changePart } from '../../core/store/database';
import type { Booking, Strip } from '../../core/store/model';
import { boardOf, isBreak, type BoardPlan, type ReadBoard } from '../board';

/** The booking as stored now. */
export const current = (booking: Booking): Booking => byId('bookings', booking.id) ?? booking;

/**
 * Edits the stored board in place: `list` and `cast` may be given new values. The change may answer false when what it
 * was about has gone.
 * @returns whether it was saved; when not, the person has been told
 */
export const saveBoard = (booking: Booking, change: (board: ReadBoard) => void | false): boolean =>
  changePart(booking.id, 'board', (_, stored) => {
    const board = boardOf(stored);
    return change(board) !== false && { list: board.list, cast: board.cast };
  });

/** The strips in the order of these ids. Those it doesn't name (added meanwhile elsewhere) follow, in their own order. */
export function inOrder(list: Strip[], ids: string[]): Strip[] {
  const left = new Map(list.map(strip => [strip.id, strip]));
  const ordered: Strip[] = [];
  for (const id of ids) {
    const strip = left.get(id);
    if (strip && left.delete(id)) ordered.push(strip);
  }
  return [...ordered, ...left.values()];
}

/** Lets an entry change places with the one above it (-1) or below it (1). At either end it stays. */
export function swapped(list: string[], entry: string, by: 1 | -1): string[] {
  const at = list.indexOf(entry);
  const other = list[at + by];
  if (at < 0 || other === undefined) return list;
  return list.map((its, place) => (place === at ? other : place === at + by ? entry : its));
}

/** Puts a strip at the end of a day, counted from 1. Day 0, or one that the board lacks, is not scheduled. */
export function moveToDay(list: Strip[], id: string, day: number): Strip[] {
  const strip = list.find(its => its.id === id);
  if (!strip) return list;
  const others = list.filter(its => its !== strip);
  const end = others.filter(isBreak)[day - 1];
  const at = end ? others.indexOf(end) : others.length;
  return [...others.slice(0, at), strip, ...others.slice(at)];
}

/** The number of the day that holds a strip, 0 where it is not scheduled. */
export const dayOfItem = (plan: BoardPlan, id: string): number =>
  plan.days.find(({ items }) => items.some(item => item.id === id))?.n ?? 0;
