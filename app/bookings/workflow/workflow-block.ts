/** The workflow block: the booking's current stage, its checklist and the tabs that change the stage. */
import { h } from '../../core/base/element';
import type { Booking } from '../../core/store/model';
import { button, keepFoldOpen } from '../../core/ui/components';
import { offerArchive } from './archive-offer';
import { checklist, type ChecklistActions } from './checklist-view';
import { progress, wholeProgress, type Progress } from './checklists';
import { PHASE, stageIndex, stageOf, STAGES, type Stage } from './stages';
import { setStage } from './ticks';
import './workflow-block.css';

/** The keys of the open folds: the booking's id for "All stages", and "id:stage" for a stage inside it. */
const ALL_OPEN = new Set<string>();

/**
 * A stage without lines is never complete. Without the check on `total`, 0/0 would pass as equal
 * and offer the next stage.
 */
const isComplete = ({ done, total }: Progress): boolean => total > 0 && done === total;
const inWords = ({ done, total }: Progress): string => `${done}/${total}`;

/** Returns null for a cancelled booking, which has no stage. */
export function workflowBlock(booking: Booking, actions: ChecklistActions = {}): HTMLElement | null {
  if (booking.status === 'Cancelled') return null;
  // A status that isn't a known stage falls back to Enquiry, so the code below can rely on a valid
  // stage.
  const current = stageOf(booking);
  const here = progress(booking, current);
  const whole = wholeProgress(booking);
  // Undefined at the last stage, since the index then lies past the end of the array. That also
  // leaves out the Next button.
  const next = STAGES[stageIndex(current) + 1];
  // Kept in a variable because the Next button's handler searches it for the tab to focus.
  const strip = stageStrip(booking, current);
  return h(
    'section',
    { class: 'workflow' },
    h('h3', { 'aria-level': 2 }, `Workflow · ${PHASE(current)}`),
    strip,
    h('progress', { 'aria-label': 'Whole project', max: whole.total, value: whole.done }),
    h(
      'div',
      { class: 'stage-now' },
      h('b', null, `${current} · ${inWords(here)}`),
      next &&
        isComplete(here) &&
        button(
          `Next: ${next} →`,
          () => {
            // This button disappears when the stage changes, so move the focus to the next stage's tab first.
            strip.querySelector<HTMLElement>(`[data-fk="stage:${next}"]`)?.focus({ preventScroll: true });
            // The stage is stored before archiving is offered, because `setStage` also deletes
            // `archiveAsked`, the mark of an earlier offer.
            setStage(booking, next);
            offerArchive(booking);
          },
          'primary',
        ),
    ),
    checklist(booking, current, actions),
    otherStages(booking, current, actions),
  );
}

/**
 * Builds one tab per stage. The check mark depends on position alone, not on ticked lines: at
 * Shot, index 4, the four tabs before it show ✓ and Shot itself shows 5. The actual progress is in
 * each tab's title.
 */
function stageStrip(booking: Booking, current: Stage): HTMLElement {
  const at = stageIndex(current);
  return h(
    'div',
    { class: 'stage-strip', role: 'tablist', 'aria-label': 'Stage' },
    STAGES.map((stage, place) =>
      h(
        'button',
        {
          type: 'button',
          role: 'tab',
          class: place < at ? 'past' : null,
          'aria-selected': String(place === at),
          title: `${stage}: ${inWords(progress(booking, stage))}`,
          'data-fk': `stage:${stage}`,
          // A tab can move the booking forwards or backwards, whether or not the current checklist
          // is complete. Unlike the Next button, it makes no archive offer.
          onclick: () => setStage(booking, stage),
        },
        h('span', { class: 'badge' }, place < at ? '✓' : place + 1),
        ' ',
        stage,
      ),
    ),
  );
}

/**
 * Builds a fold that holds a fold per remaining stage, each with a working checklist. The current
 * stage is left out because its checklist is already shown above.
 */
function otherStages(booking: Booking, current: Stage, actions: ChecklistActions): HTMLElement {
  const stageFold = (stage: Stage): HTMLElement => {
    // Here the check mark means that all lines are ticked, so a stage that the booking has passed
    // can still show a dot.
    const its = progress(booking, stage);
    return keepFoldOpen(
      h(
        'details',
        { class: 'twirl' },
        h(
          'summary',
          { 'data-fk': `fold:${stage}` },
          h('span', null, isComplete(its) ? '✓' : '·'),
          ` ${stage} `,
          h('span', { class: 'muted small' }, inWords(its)),
        ),
        checklist(booking, stage, actions),
      ),
      ALL_OPEN,
      `${booking.id}:${stage}`,
    );
  };
  // `ALL_OPEN` lives outside the block, so folds that are open can be opened again when a render
  // builds new elements.
  return keepFoldOpen(
    h(
      'details',
      { class: 'all-stages twirl' },
      h('summary', null, 'All stages'),
      STAGES.filter(stage => stage !== current).map(stageFold),
    ),
    ALL_OPEN,
    booking.id,
  );
}
