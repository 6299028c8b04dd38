/** One stage's checklist on a booking's page. */
import { h } from '../../core/base/element';
import type { Booking } from '../../core/store/model';
import { addRow } from '../../core/ui/add-row';
import { iconButton, nameFor } from '../../core/ui/components';
import { guardDoubleTap } from '../../core/ui/tap-guard';
import { tickBox } from '../../core/ui/tick-box';
import { removeButton } from '../lists/block';
import { offerArchive } from './archive-offer';
import { itemsFor, type ChecklistItem } from './checklists';
import type { ChecklistAction } from './default-lines';
import type { Stage } from './stages';
import { addCustomItem, removeCustomItem, setCheck, setChecks } from './ticks';

/** Handlers that open the tool for a checklist line. A line without a handler has no arrow. */
export type ChecklistActions = Partial<Record<ChecklistAction, () => void>>;

export function checklist(booking: Booking, stage: Stage, actions: ChecklistActions): HTMLElement {
  const items = itemsFor(booking, stage);
  return h(
    'div',
    { class: 'checklist', role: 'group', 'aria-label': stage },
    items.map(item => itemRow(booking, stage, item, actions)),
    items.length > 0 && wholeStage(booking, stage, items),
    addRow({
      key: `${booking.id}:${stage}`,
      record: ['bookings', booking.id],
      placeholder: 'Add an item to this stage…',
      label: nameFor('New checklist item', stage),
      add: text => addCustomItem(booking, stage, text),
    }),
  );
}

function itemRow(
  booking: Booking,
  stage: Stage,
  { id, text, action, done, custom }: ChecklistItem,
  actions: ChecklistActions,
): HTMLElement {
  const open = action && actions[action];
  const box = tickBox({ checked: done, 'data-fk': `check:${id}` }, ticked => {
    setCheck(booking, id, ticked);
    if (ticked) offerArchive(booking);
  });
  return h(
    'div',
    { class: 'check-row' },
    h('label', { class: done ? 'check done' : 'check' }, box, h('span', null, text)),
    // The page can scroll to a block whose ✕ is then under the finger.
    open && guardDoubleTap(iconButton('→', `Open: ${text}`, open, { title: 'Open what this line is about' })),
    custom && removeButton(stage, 'Remove item', { id, text }, () => removeCustomItem(booking, id)),
  );
}

function wholeStage(booking: Booking, stage: Stage, items: ChecklistItem[]): HTMLElement {
  const all = items.every(({ done }) => done);
  const box = tickBox(
    {
      checked: all,
      indeterminate: !all && items.some(({ done }) => done),
      'aria-label': `${all ? 'Untick' : 'Tick'} every item in ${stage}`,
      'data-fk': `check-all:${stage}`,
    },
    ticked => {
      setChecks(
        booking,
        items.map(({ id }) => id),
        ticked,
      );
      if (ticked) offerArchive(booking);
    },
  );
  return h(
    'div',
    { class: 'check-row whole-stage' },
    h('label', { class: 'check' }, box, h('span', null, all ? 'All done · untick all' : 'Check all')),
  );
}
