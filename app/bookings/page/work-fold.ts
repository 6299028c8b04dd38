/** Where the job stands, in one line, and all that moves it on inside. */
import { h } from '../../core/base/element';
import type { Booking } from '../../core/store/model';
import { fold, keptOpen } from '../../core/ui/blocks';
import type { Actions } from '../workflow/checklist-view';
import { progress } from '../workflow/checklists';
import { stageIndex, stageOf, STAGES } from '../workflow/stages';
import { workflowBlock } from '../workflow/workflow-block';

/** The bookings whose fold is open. */
const WORK_OPEN = new Set<string>();

function stageLine(booking: Booking): string {
  if (booking.status === 'Cancelled') return 'Cancelled';
  const stage = stageOf(booking);
  const { done, total } = progress(booking, stage);
  return `${stage} ${done}/${total}`;
}

/** A mark for each stage, up to the one that the job is at. */
const stageMarks = ({ status }: Booking): HTMLElement | false =>
  status !== 'Cancelled' &&
  h(
    'span',
    { class: 'stage-marks', 'aria-hidden': true },
    STAGES.map((_, place) =>
      h('i', { class: place < stageIndex(status) ? 'past' : place === stageIndex(status) ? 'now' : null }),
    ),
  );

export function workFold(booking: Booking, actions: Actions): HTMLElement {
  const block = fold(
    'Workflow, budget, quote & invoice',
    '📋',
    [stageMarks(booking), stageLine(booking)],
    workflowBlock(booking, actions),
  );
  block.id = 'bk-work';
  return keptOpen(block, WORK_OPEN, booking.id);
}
