/** The pipeline sheet: all bookings by stage, with their progress and next due deliverable. */
import { daysUntil, fmtShort } from '../../core/base/dates';
import { h, nodes } from '../../core/base/element';
import { by, groupBy } from '../../core/base/text';
import { db, subscribe } from '../../core/store/database';
import type { Booking, Deliverable } from '../../core/store/model';
import { byDate } from '../../core/store/queries';
import { empty } from '../../core/ui/components';
import { facts } from '../../core/ui/facts';
import { guarded } from '../../core/ui/guarded';
import { onNewDay } from '../../core/ui/new-day';
import { redrawKeeping } from '../../core/ui/redraw';
import { sheet } from '../../core/ui/sheet';
import { firstBooking } from '../form/open';
import { wholeProgress } from './checklists';
import { slugStatus, STAGES, type Stage } from './stages';
import './pipeline.css';

/** @param onOpen called with the clicked booking after the sheet has closed */
export function openPipeline(onOpen: (booking: Booking) => void): void {
  // The sheet closes before the callback runs, so whatever the callback opens doesn't end up
  // beneath it. `close` is only assigned at the end of this function, which is early enough
  // because a click can't come before that.
  const open = (booking: Booking): void => {
    close();
    onOpen(booking);
  };
  // The column elements are kept across re-renders, so their heights and the scroll position stay stable.
  const columns = STAGES.map(stage => ({ stage, column: h('section') }));
  // The arrow function delays the lookup of `close`, which has no value yet at this point. Passing
  // `close` directly would throw.
  const none = empty(
    'No projects yet.',
    firstBooking(() => close()),
  );
  const body = h(
    'div',
    { class: 'pipeline' },
    columns.map(({ column }) => column),
    none,
  );
  const draw = (): void =>
    redrawKeeping(body, () => {
      // Groups are looked up by stage name, so cancelled bookings form a group that no column
      // reads.
      const at = groupBy(db.bookings, ({ status }) => status);
      for (const { stage, column } of columns)
        fillColumn(column, stage, at.get(stage)?.sort(byDate) ?? [], open);
      // This has to follow the loop, because `fillColumn` sets the `hidden` flags that it reads.
      // One visible column is enough to hide the message.
      none.hidden = columns.some(({ column }) => !column.hidden);
    });
  // The first draw fills the body before the sheet shows it. Later draws come from the store,
  // except for changes with the reason "status", and from the start of a new day.
  draw();
  // Deliverables become late at midnight.
  const stops = [subscribe(reason => reason !== 'status' && draw()), onNewDay(draw)];
  // Closing ends both subscriptions. Otherwise each sheet ever opened would go on redrawing its
  // detached body.
  const { close } = sheet('Pipeline', body, { onClose: () => stops.forEach(stop => stop()) });
}

/**
 * Replaces the content of a stage's column. Each card is built inside `guarded`, which also
 * receives the booking's title and a way to open it.
 */
function fillColumn(
  column: HTMLElement,
  stage: Stage,
  bookings: Booking[],
  open: (booking: Booking) => void,
): void {
  // An empty column stays in the document but hidden, and `draw` reads this flag to decide about
  // the empty message.
  column.hidden = !bookings.length;
  column.replaceChildren(
    ...nodes(
      bookings.length > 0 && [
        h('h3', { class: `st-${slugStatus(stage)}` }, `${stage} (${bookings.length})`),
        h(
          'div',
          { class: 'list' },
          bookings.map(booking =>
            guarded(booking.title, () => projectCard(booking, open), { open: () => open(booking) }),
          ),
        ),
      ],
    ),
  );
}

/**
 * Picks the undelivered deliverable with the earliest due date, ignoring those without a date. ISO
 * dates sort correctly as text: "2020-02-03" comes before "2020-11-01". `filter` returns a new
 * array, so the sort leaves the booking's own order alone.
 */
const nextDue = ({ deliverables = [] }: Booking): Deliverable | undefined =>
  deliverables.filter(({ due, status }) => due && status !== 'Delivered').sort(by(({ due }) => due ?? ''))[0];

/**
 * Builds the button for one booking. A booking with nothing due gets no due line. A deliverable
 * due today has 0 days left and isn't late yet; from -1 on it gets the class `late`.
 */
function projectCard(booking: Booking, open: (booking: Booking) => void): HTMLElement {
  const { done, total } = wholeProgress(booking);
  const next = nextDue(booking);
  // The fallback is only for the type: `due` is empty only without a `next`, and then the line
  // that uses it isn't built.
  const due = next?.due ?? '';
  return h(
    'button',
    { type: 'button', class: 'card', 'data-fk': `project:${booking.id}`, onclick: () => open(booking) },
    h('b', null, booking.title),
    h('span', { class: 'pill' }, `${done}/${total}`),
    h('span', { class: 'muted' }, facts(fmtShort(booking.date), booking.client)),
    next &&
      h('span', { class: daysUntil(due) < 0 ? 'due late' : 'due' }, `Due ${fmtShort(due)}: ${next.name}`),
  );
}
