/** The block on a booking's page with the stripboard summary and the shot list. */
import { h } from '../../core/base/element';
import { count } from '../../core/base/text';
import type { Booking } from '../../core/store/model';
import { block, titleRow } from '../../core/ui/block';
import { button } from '../../core/ui/components';
import { facts } from '../../core/ui/facts';
import { boardPlan, boardSummary, formatPages, type BoardPlan } from '../board';
import { importReview } from '../import-review';
import { shotRows } from '../lists/shots';
import type { Navigate } from '../navigation';

/**
 * formatPages is used only for a positive length. Eight eighths come out as “1 page”, while scenes
 * without any length read “0 pages”.
 */
const fmtPages = (eighths: number): string => (eighths > 0 ? formatPages(eighths) : '0 pages');

/**
 * Decides by the number of scenes, not by their length, so a board whose scenes have no pages yet
 * still gets its summary instead of the hint.
 */
const inShort = (plan: BoardPlan): string =>
  plan.scenes.length
    ? boardSummary(plan, fmtPages(plan.eighths))
    : 'No scenes yet: import a shot list or the script, or add scenes on the board.';

/**
 * importReview gets a function for its text, as it supplies the number of scenes and the time of
 * the import. The warning stays until the user presses “Checked”, which removes the review from
 * the booking. The board button changes only the view, so the board opens for the current booking.
 */
export const shotsSection = (booking: Booking, go: Navigate): HTMLElement =>
  block(
    { title: 'Stripboard & shot list', id: 'bk-shots' },
    h(
      'div',
      null,
      titleRow(
        h('b', null, 'Stripboard'),
        button('Open the board →', () => go({ view: 'strips' }), 'ghost small sb-open2'),
      ),
      h('p', { class: 'muted small' }, facts(inShort(boardPlan(booking)))),
    ),
    importReview(
      booking,
      (scenes, at) =>
        `⚠ ${scenes} came from the shot list imported on ${new Date(at).toLocaleDateString()}: check the scene numbers, interior or exterior and time of day (guessed where the heading left them out) and the page counts (set to 1/8: a shot list has no pages). `,
    ),
    shotRows(booking),
  );

/** The stripboard's button in the booking's row of tools. */
export function stripboardTool(booking: Booking, go: Navigate): HTMLElement {
  // Without scenes the count is not worded, so the button does not say “0 scenes”.
  const scenes = boardPlan(booking).scenes.length;
  return button(
    h('span', null, facts('🎬 Stripboard & shot list', scenes && count(scenes, 'scene'))),
    () => go({ view: 'strips' }),
    'sb-open',
  );
}
