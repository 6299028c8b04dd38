/** The Hours block on a booking's page: the clock card and the totals. */
import { h } from '../../core/base/element';
import { count } from '../../core/base/text';
import type { Booking, Shift } from '../../core/store/model';
import { block, rowActions, rowNote } from '../../core/ui/block';
import { button } from '../../core/ui/components';
import { facts } from '../../core/ui/facts';
import { clockCard } from '../clock/clock-card';
import { onTick } from '../clock/ticks';
import { hoursOf } from './clocking';
import './hours-block.css';
import { editShift, openHoursSheet } from './open';
import { defaultBreak } from './settings';
import { fmtHm, kindOf, stats } from './shifts';

/** Describes the split between shooting and editing. Empty if there was no editing. */
function split(shifts: Shift[]): string {
  // Shooting and editing are added up separately, each from its own shifts. With editing alone the
  // total above already says it all, so no second figure is given.
  const edits = shifts.filter(shift => kindOf(shift) === 'edit');
  if (!edits.length) return '';
  if (edits.length === shifts.length) return 'all editing';
  const shoots = shifts.filter(shift => kindOf(shift) === 'shoot');
  return `${fmtHm(stats(shoots).worked)} on shoot days, ${fmtHm(stats(edits).worked)} editing`;
}

/** The totals include a running shift, so they grow with the clock above them. */
function totals(booking: Booking): HTMLElement {
  const el = h('div', null, sums(hoursOf(booking.id)));
  // A tick that finds the element outside the document ends the subscription, so no owner has to
  // clean up. The block must therefore be on the page before the first tick.
  const stop = onTick(() => {
    if (!el.isConnected) return stop();
    const now = h('div', null, sums(hoursOf(booking.id)));
    // The page is touched only when the text differs. The figures are shown in hours and minutes,
    // so many ticks change nothing.
    if (now.textContent !== el.textContent) el.replaceChildren(...now.childNodes);
  });
  return el;
}

function sums(shifts: Shift[]): HTMLElement[] {
  // Expects shifts that are already joined, as `hoursOf` returns them. Unjoined ones from two
  // devices would count the same time twice.
  const { worked, days, breaks, overtime } = stats(shifts);
  const line = facts(
    count(days, 'day'),
    `breaks ${fmtHm(breaks)}`,
    overtime > 0 && `overtime ${fmtHm(overtime)}`,
    split(shifts),
  );
  return [h('b', { class: 'hours-total' }, fmtHm(worked)), h('p', { class: 'muted small' }, line)];
}

const approved = ({ breakMinutes, breakNote }: Booking): string => {
  // Zero is a length of its own and shows as "0 min". Only a missing or empty value falls back to
  // the default.
  const length =
    breakMinutes == null || breakMinutes === '' ? `${defaultBreak()} min (default)` : `${breakMinutes} min`;
  return `Approved break: ${length}${breakNote ? ` · ${breakNote}` : ''}`;
};

export function hoursBlock(booking: Booking): HTMLElement {
  // Whether there are totals or a hint is decided once, when the block is built. The ticks only
  // refresh totals that are already there, so the first shift needs a new block to show up.
  return block(
    { title: 'Hours', id: 'bk-hours' },
    clockCard(booking),
    hoursOf(booking.id).length
      ? totals(booking)
      : rowNote(
          'Nothing clocked yet. Start work here on the day; on an edit day, or any day that is not a shoot day, the hours count as editing.',
        ),
    rowNote(facts(approved(booking))),
    rowActions(
      button('📊 Hours & statistics', () => openHoursSheet(booking.id), 'ghost small', {
        'data-fk': 'bk-hours:panel',
      }),
      button('+ Add hours', () => editShift(null, booking.id), 'ghost small', { 'data-fk': 'bk-hours:add' }),
    ),
  );
}
