/** Adds and removes a board's shooting days. Each day ends with a break strip. */
import { count } from '../../core/base/text';
import type { Booking } from '../../core/store/model';
import { current } from '../../core/store/queries';
import { ask, toast } from '../../core/ui/messages';
import { boardPlan } from '../board';
import { saveBoard, withDays } from './board-changes';
import { focusNeighbour } from './focus';

export function addDay(booking: Booking): void {
  if (saveBoard(booking, board => void (board.list = withDays(board.list, 1)))) toast('Shooting day added');
}

export function addMissingDays(booking: Booking, missing: number): void {
  if (saveBoard(booking, board => void (board.list = withDays(board.list, missing))))
    toast(`${count(missing, 'shooting day')} added`);
}

export async function removeBreak(booking: Booking, id: string): Promise<void> {
  const day = boardPlan(current(booking)).days.find(({ breakId }) => breakId === id);
  if (!day) return;
  const scenes = day.n === day.of ? 'go back to Not scheduled yet' : 'join the next day';
  if (!(await ask(`Remove day ${day.n}? Its scenes ${scenes}.`))) return;
  // After a click, the heading gets the focus, because an arrow key that should scroll the page would move that strip.
  if (document.activeElement?.matches(':focus-visible')) focusNeighbour(booking, id);
  saveBoard(booking, board => void (board.list = board.list.filter(item => item.id !== id)));
}
