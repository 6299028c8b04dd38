/** The fold that holds a booking's workflow and the blocks that other folders add, with a one-line summary. */
import { h } from '../../core/base/element';
import type { Booking } from '../../core/store/model';
import { fold, keepFoldOpen } from '../../core/ui/components';
import { facts } from '../../core/ui/facts';
import { guarded } from '../../core/ui/guarded';
import type { Navigate } from '../navigation';
import { workBlocks } from '../slots';
import type { ChecklistActions } from '../workflow/checklist-view';
import { progress } from '../workflow/checklists';
import { stageIndex, stageOf, STAGES } from '../workflow/stages';
import { workflowBlock } from '../workflow/workflow-block';

/** The ids of the bookings whose fold is open. */
const WORK_OPEN = new Set<string>();

function stageLine(booking: Booking): string {
  if (booking.status === 'Cancelled') return 'Cancelled';
  const stage = stageOf(booking);
  const { done, total } = progress(booking, stage);
  return `${stage} ${done}/${total}`;
}

/** Renders a progress indicator with one mark per stage. */
function stageMarks({ status }: Booking): HTMLElement {
  const at = stageIndex(status);
  return h(
    'span',
    { class: 'stage-marks', 'aria-hidden': true },
    STAGES.map((_, place) => h('i', { class: place < at ? 'past' : place === at ? 'now' : null })),
  );
}

/** Returns null if the fold would be empty: a cancelled booking has no workflow. */
export function workFold(booking: Booking, go: Navigate, actions: ChecklistActions): HTMLElement | null {
  const stages = workflowBlock(booking, actions);
  const blocks = workBlocks.entries();
  if (!stages && !blocks.length) return null;
  const block = fold(
    'Workflow, budget, quote & invoice',
    '📋',
    [
      stages && stageMarks(booking),
      facts(...blocks.flatMap(({ summary }) => summary(booking)), stageLine(booking)),
    ],
    stages,
    blocks.map(({ render }) => guarded('', () => render(booking, go))),
  );
  block.id = 'bk-work';
  return keepFoldOpen(block, WORK_OPEN, booking.id);
}
