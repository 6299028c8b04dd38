/** What is to be shot: the scenes on the board, and the shots. */
import { h } from '../../core/base/element';
import { count } from '../../core/base/text';
import { changeRecord } from '../../core/store/database';
import type { Booking } from '../../core/store/model';
import { boardPlan, fmtEighths, type BoardPlan } from '../board';
import { shotsBlock } from '../lists/shots';

/** "1 3/8 pages". */
export const fmtPages = (eighths: number): string =>
  eighths > 0 ? `${fmtEighths(eighths)} ${eighths === 8 ? 'page' : 'pages'}` : '0 pages';

const inShort = ({ scenes, eighths, days, unscheduled }: BoardPlan): string =>
  scenes.length
    ? [
        count(scenes.length, 'scene'),
        fmtPages(eighths),
        count(days.length, 'shooting day'),
        unscheduled > 0 && `${unscheduled} not scheduled yet`,
      ]
        .filter(Boolean)
        .join(' · ')
    : 'No scenes yet: import a shot list or the script, or add scenes on the board.';

/** A shot list leaves much of a scene open. What was guessed stands on the board until someone looked at it. */
function importReview({ id, shotImportReview }: Booking): HTMLElement | null {
  if (!shotImportReview) return null;
  const { scenes, at } = shotImportReview;
  const seen = (): void =>
    void changeRecord('bookings', id, stored => {
      delete stored.shotImportReview;
    });
  return h(
    'div',
    { class: 'warn' },
    h(
      'p',
      null,
      `⚠ ${count(scenes, 'scene')} came from the shot list imported on ${new Date(at).toLocaleDateString()}: check the scene numbers, interior or exterior and time of day (guessed where the heading left them out) and the page counts (set to 1/8: a shot list has no pages). `,
    ),
    h('button', { type: 'button', class: 'btn small', onclick: seen }, 'Checked'),
  );
}

export const shotsSection = (booking: Booking): HTMLElement =>
  h(
    'section',
    { id: 'bk-shots' },
    h('h2', null, 'Stripboard & shot list'),
    h(
      'div',
      { class: 'card' },
      h('b', null, 'Stripboard'),
      h('p', { class: 'muted' }, inShort(boardPlan(booking))),
    ),
    importReview(booking),
    shotsBlock(booking),
  );
