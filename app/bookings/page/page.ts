/** A booking's own page: everything about one job. */
import { fmtShort } from '../../core/base/dates';
import { h } from '../../core/base/element';
import type { Booking } from '../../core/store/model';
import { onDay } from '../../core/store/queries';
import { block } from '../../core/ui/block';
import { backBtn, button } from '../../core/ui/components';
import { guarded } from '../../core/ui/guarded';
import { openVenue } from '../../resources/venues/navigation';
import { editBooking } from '../form/open';
import { hoursBlock } from '../hours/hours-block';
import { openHoursSheet } from '../hours/open';
import { deliverablesBlock } from '../lists/deliverables';
import { licencesBlock } from '../lists/licences';
import { mediaBlock } from '../lists/media';
import { viewState, type Navigate } from '../navigation';
import { checklistArrows, tools } from '../slots';
import { dayCard } from '../sun-line';
import type { ChecklistActions } from '../workflow/checklist-view';
import { equipmentBlock } from './equipment';
import { moreTools } from './more-tools';
import './page.css';
import { peopleBlock } from './people';
import { shotsSection } from './shots-section';
import { summaryCard } from './summary';
import { venueBlock } from './venue';
import { workFold } from './work-fold';

/**
 * Every block is handed to guarded as a function, not as a finished element. An error while one is
 * built is then caught there and replaced by a message with the block's name, and the rest of the
 * page still appears. Calling a block directly in the argument would let its error escape and lose
 * the whole page. Blocks may return null when they have nothing to show.
 */
export function detail(booking: Booking, go: Navigate): HTMLElement {
  // Back leads to the day the page was opened from, as long as the booking is still on it. After a
  // change of dates it falls back to the booking's own date.
  const day = onDay(booking, viewState.day) ? viewState.day : booking.date;
  // Navigating with no changes draws the same page again and keeps the scroll position. The fold
  // lists use it when they are expanded or shortened.
  const redraw = (): void => go({});
  return h(
    'div',
    { class: 'bk-detail' },
    h(
      'div',
      { class: 'page-head' },
      backBtn(fmtShort(day), () => go({ view: 'day', day })),
      button('Edit', () => editBooking(booking, go)),
    ),
    h(
      'div',
      { class: 'bk-columns' },
      h(
        'div',
        { class: 'bk-top' },
        guarded(booking.title, () => summaryCard(booking)),
        toolsCard(booking, go),
      ),
      h(
        'div',
        null,
        guarded('Hours', () => hoursBlock(booking)),
        h(
          'div',
          { class: 'stack' },
          guarded('Templates', () => moreTools(booking)),
          guarded('Sun and weather', () => dayCard(booking)),
          guarded('Workflow', () => workFold(booking, go, actionsOf(booking, go))),
        ),
        guarded('Venue', () => venueBlock(booking)),
      ),
      h(
        'div',
        null,
        guarded('People', () => peopleBlock(booking, redraw)),
        guarded('Stripboard & shot list', () => shotsSection(booking, go)),
        guarded('Equipment', () => equipmentBlock(booking, redraw)),
      ),
      h(
        'div',
        null,
        guarded('Media', () => mediaBlock(booking)),
        guarded('Deliverables', () => deliverablesBlock(booking)),
        guarded('Licences', () => licencesBlock(booking)),
        booking.notes && block('Notes', h('p', { class: 'as-typed' }, booking.notes)),
      ),
    ),
  );
}

/**
 * The tools come from a slot that other modules fill. It has to be loaded before the page is
 * drawn, which the lazy view does together with this module. One failing tool does not take the
 * others with it.
 */
const toolsCard = (booking: Booking, go: Navigate): HTMLElement =>
  h(
    'div',
    { class: 'block-card ruled bk-tools' },
    tools.entries().map(tool => guarded('', () => tool(booking, go))),
  );

/** Returns a handler that scrolls to a block of the page and focuses it. */
const show = (id: string) => (): void => {
  // Looked up at the moment of the press, because a redraw replaces the elements and an earlier
  // reference would point to a removed one.
  const target = document.getElementById(id);
  // A block can be absent from the page, and then the arrow does nothing.
  if (!target) return;
  // A plain block cannot take the focus without a tabindex. The value -1 allows it from code but
  // adds no stop for the Tab key.
  target.tabIndex = -1;
  // The focus would otherwise cause its own scrolling; the next line alone decides where the block
  // ends up.
  target.focus({ preventScroll: true });
  target.scrollIntoView();
};

/** Returns the handlers for the arrow buttons on checklist lines. */
const actionsOf = (booking: Booking, go: Navigate): ChecklistActions => ({
  ...Object.fromEntries(
    checklistArrows.entries().map(({ action, open }) => [action, () => open(booking, go)]),
  ),
  crew: show('bk-crew'),
  // The handlers written out here, from crew on, follow the spread, so they win over a slot entry
  // with the same action name.
  venue: () => openVenue(booking.venueId ?? ''),
  insurance: () => void window.huvoGo?.('insurance'),
  hires: show('bk-hires'),
  shots: show('bk-shots'),
  kit: show('bk-kit'),
  field: () => void window.huvoGo?.('field'),
  media: show('bk-media'),
  // Passes the id so that the sheet opens for this booking; the tile in the calendar calls the
  // same function without one.
  hours: () => void openHoursSheet(booking.id),
  licences: show('bk-licences'),
  deliverables: show('bk-deliverables'),
});
