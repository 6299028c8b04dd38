/** The shots of a job, ticked off on the day. */
import { h, type Child } from '../../core/base/element';
import { reason, typedLines } from '../../core/base/text';
import type { Booking, Shot } from '../../core/store/model';
import { addRow } from '../../core/ui/add-row';
import { rowNote, titleRow } from '../../core/ui/block';
import { button } from '../../core/ui/components';
import { oneAtATime } from '../../core/ui/load';
import { busy, toast } from '../../core/ui/messages';
import { tickBox } from '../../core/ui/tick-box';
import { boardPlan } from '../board';
import { loadStripboard } from '../stripboard/open';
import { removeButton } from './block';
import { addLines, changeLine, removeLine } from './lines';
import { groupShots } from './shot-groups';
import './shots.css';

/** The rows of the shot list, for a block's card. */
export function shotRows(booking: Booking): Child {
  // The scenes come in the stripboard's order, from which `groupShots` takes the order and the set
  // names of the headings.
  const { scenes } = boardPlan(booking);
  const { shots = [] } = booking;
  const done = shots.filter(shot => shot.done).length;
  return [
    titleRow(
      h('b', null, `Shot list · ${done}/${shots.length}`),
      button('⬆ Import shot list…', () => importShots(booking), 'ghost small', { 'data-fk': 'shot-import' }),
    ),
    groupShots(shots, scenes).map(group =>
      h(
        'div',
        { class: 'shot-group' },
        group.heading && h('h3', null, group.heading),
        group.shots.map(shot => shotRow(booking, shot)),
      ),
    ),
    !shots.length &&
      rowNote(
        'List the shots you need and tick them off on the day. Import a shot list to fill the stripboard from it at the same time.',
      ),
    addRow({
      key: `shot:${booking.id}`,
      record: ['bookings', booking.id],
      placeholder: 'Add a shot…',
      label: 'New shot',
      lines: true,
      // Several typed lines are stored in one change, so they appear together. The result is
      // passed on to `addRow`: false means that the booking was deleted meanwhile.
      add: typed =>
        addLines(
          booking,
          'shots',
          typedLines(typed).map(text => ({ text, done: false })),
        ),
    }),
  ];
}

/**
 * The stripboard's code is loaded only when the import is asked for. Loading can fail, for example
 * without a connection, so the failure is caught here and shown as a toast instead of ending as an
 * unhandled rejection.
 */
const importShots = oneAtATime(async (booking: Booking): Promise<void> => {
  try {
    const { openShotImport } = await busy('Opening the import…', loadStripboard());
    openShotImport(booking);
  } catch (failure) {
    toast(`Could not open the import: ${reason(failure)}`);
  }
});

/**
 * Both the tick and the `done` class come from the stored shot. Ticking only writes to the store,
 * and the redraw that follows restyles the row.
 */
function shotRow(booking: Booking, { id, text, done }: Shot): HTMLElement {
  // Patches `done` alone, so the text stays as it is stored, even if this row was drawn from an
  // older copy. The key is built from the shot's id, since two shots can have the same text.
  const box = tickBox({ checked: !!done, 'data-fk': `shot:${id}` }, ticked =>
    changeLine(booking, 'shots', id, { done: ticked }),
  );
  return h(
    'div',
    { class: 'check-row' },
    h('label', { class: done ? 'check done' : 'check' }, box, h('span', null, text)),
    removeButton('shots', 'Remove shot', { id, text }, () => removeLine(booking, 'shots', id)),
  );
}
