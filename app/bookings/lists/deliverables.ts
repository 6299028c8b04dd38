/** The Deliverables block: what the client receives, in which format and by when. */
import { daysUntil, fmtShort } from '../../core/base/dates';
import { h } from '../../core/base/element';
import type { Booking, Deliverable } from '../../core/store/model';
import { addFootButton, block, rowList, rowNote } from '../../core/ui/block';
import { pill, type Tone } from '../../core/ui/components';
import type { Field } from '../../core/ui/form/field';
import { detailLine, lineRow } from './block';
import { DELIV_STATUS } from './deliverable-states';
import { openLineForm } from './open';

/**
 * Only the name is required, so the code that reads a deliverable must cope with a missing due
 * date, status or delivery date. The status options are the stored names, and progressOf compares
 * some of them literally, so a renamed state has to change there too.
 */
const FIELDS: Field<keyof Deliverable>[] = [
  {
    key: 'name',
    label: 'Deliverable',
    required: true,
    placeholder: 'e.g. Main film 16:9 4K, Social cut 9:16',
  },
  { key: 'duration', label: 'Target duration', placeholder: '90 s' },
  {
    key: 'due',
    label: 'Due',
    type: 'date',
    hint: 'Due dates go to your calendar feed and synced calendar.',
  },
  { key: 'status', label: 'Status', type: 'select', options: DELIV_STATUS },
  { key: 'link', label: 'Delivery / review link', type: 'url' },
  { key: 'delivered', label: 'Delivered on', type: 'date' },
];

/** Returns the label and tone of a deliverable's status pill. */
export function progressOf({ due, status = 'Planned' }: Deliverable): { words: string; tone: Tone } {
  // Without a due date nothing is late, and neither is a deliverable with the status 'Delivered'.
  // The comparison is strict: a result of 0 from daysUntil isn't late, but -1 is.
  const late = !!due && status !== 'Delivered' && daysUntil(due) < 0;
  const words = late ? 'Overdue' : status;
  // An approved deliverable is no longer urgent, even after its due date.
  if (status === 'Delivered' || status === 'Approved') return { words, tone: 'ok' };
  // This has to come before the choice by status. An 'In progress' deliverable one day past its
  // due date then shows "Overdue" in the danger tone, not "In progress" as pending.
  if (late) return { words, tone: 'danger' };
  // What is left is not late. 'In progress' and 'Sent for review' are pending, while a deliverable
  // without a stored status counts as 'Planned' and so is neutral.
  return { words, tone: status === 'Planned' ? 'neutral' : 'pending' };
}

/**
 * Serves both adding and editing. Without a deliverable the form starts from a bare 'Planned' one,
 * the same status that progressOf assumes when none is stored.
 */
const editDeliverable = (booking: Booking, deliverable?: Deliverable): Promise<void> =>
  openLineForm(booking, 'deliverables', deliverable ?? { status: 'Planned' }, {
    title: deliverable ? 'Edit deliverable' : 'Add deliverable',
    fields: FIELDS,
  });

export function deliverablesBlock(booking: Booking): HTMLElement {
  const { deliverables = [] } = booking;
  return block(
    { title: `Deliverables (${deliverables.length})`, id: 'bk-deliverables' },
    rowList(
      deliverables.map(deliverable => {
        // The delivery date is turned into a real `false` when empty and into a string when set,
        // since detailLine takes only strings, false and undefined, and leaves out the line if
        // every part is empty.
        const { id, name, duration, due, delivered } = deliverable;
        const { words, tone } = progressOf(deliverable);
        return lineRow(
          id,
          () => void editDeliverable(booking, deliverable),
          h('b', null, name),
          pill(words, tone),
          detailLine(
            duration,
            due && `due ${fmtShort(due)}`,
            !!delivered && `delivered ${fmtShort(String(delivered))}`,
          ),
        );
      }),
    ) ?? rowNote('What the client gets: formats, cuts, due dates.'),
    addFootButton('+ Add deliverable', () => void editDeliverable(booking)),
  );
}
