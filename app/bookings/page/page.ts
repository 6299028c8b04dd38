/** A booking's own page: everything about one job. */
import { fmtShort } from '../../core/base/dates';
import { h } from '../../core/base/element';
import type { Booking } from '../../core/store/model';
import { onDay } from '../../core/store/queries';
import { backBtn, button } from '../../core/ui/blocks';
import { openVenue } from '../../resources/venues/navigation';
import { editBooking } from '../form/open';
import { hoursBlock } from '../hours/hours-block';
import { openHoursSheet } from '../hours/open';
import { deliverablesBlock } from '../lists/deliverables';
import { licencesBlock } from '../lists/licences';
import { mediaBlock } from '../lists/media';
import { here, type Go } from '../navigation';
import { checklistArrows, tools } from '../slots';
import { dayCard } from '../sun-line';
import type { Actions } from '../workflow/checklist-view';
import { equipmentBlock } from './equipment';
import { moreTools } from './more-tools';
import './page.css';
import { peopleBlock } from './people';
import { shotsSection } from './shots-section';
import { summaryCard } from './summary';
import { venueBlock } from './venue';
import { workFold } from './work-fold';

export function detail(booking: Booking, go: Go): HTMLElement {
  const day = onDay(booking, here.day) ? here.day : booking.date;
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
      { class: 'bk-job' },
      h('div', null, summaryCard(booking), toolsRow(booking, go)),
      h(
        'div',
        { class: 'bk-side' },
        hoursBlock(booking),
        moreTools(booking),
        dayCard(booking),
        workFold(booking, go, actionsOf(booking, go)),
        venueBlock(booking),
      ),
      h('div', null, peopleBlock(booking, redraw)),
    ),
    h(
      'div',
      { class: 'bk-lists' },
      h('div', null, shotsSection(booking, go), equipmentBlock(booking, redraw)),
      h(
        'div',
        null,
        mediaBlock(booking),
        deliverablesBlock(booking),
        licencesBlock(booking),
        booking.notes &&
          h('section', null, h('h2', null, 'Notes'), h('p', { class: 'as-typed' }, booking.notes)),
      ),
    ),
  );
}

const toolsRow = (booking: Booking, go: Go): HTMLElement =>
  h(
    'div',
    { class: 'actions bk-tools' },
    tools.entries().map(tool => tool(booking, go)),
  );

/** Brings a block of the page into view, and lets the keyboard go on from there. */
const show = (id: string) => (): void => {
  const block = document.getElementById(id);
  if (!block) return;
  block.tabIndex = -1;
  block.focus({ preventScroll: true });
  block.scrollIntoView();
};

/** What the lines of its checklists open. */
const actionsOf = (booking: Booking, go: Go): Actions => ({
  ...Object.fromEntries(
    checklistArrows.entries().map(({ action, open }) => [action, () => open(booking, go)]),
  ),
  crew: show('bk-crew'),
  venue: () => openVenue(booking.venueId ?? ''),
  insurance: () => void window.huvoGo?.('insurance'),
  hires: show('bk-hires'),
  shots: show('bk-shots'),
  kit: show('bk-kit'),
  field: () => void window.huvoGo?.('field'),
  media: show('bk-media'),
  hours: () => void openHoursSheet(booking.id),
  licences: show('bk-licences'),
  deliverables: show('bk-deliverables'),
});
