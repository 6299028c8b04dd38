/** The People block: the client's contacts, the crew and the hires. */
import { h, type Child } from '../../core/base/element';
import { telUrl } from '../../core/base/links';
import { byId } from '../../core/store/database';
import type { Booking, Stakeholder } from '../../core/store/model';
import { block, rowGroup, rowList, rowNote, titleRow } from '../../core/ui/block';
import { foldList } from '../../core/ui/fold-list';
import { crewRow } from '../lists/crew-row';
import { hiresBlock } from '../lists/hires';

/**
 * The two hints are chosen differently. rowList gives nothing for an empty list, so `??` can
 * supply the stakeholders' hint, while the crew's length is checked before the fold list is built.
 */
export function peopleBlock(booking: Booking, redraw: () => void): HTMLElement {
  const { stakeholders = [] } = booking;
  // Crew members who have been deleted are dropped, so the number in the heading agrees with the
  // rows below it.
  const crew = (booking.crew ?? []).flatMap(id => byId('crew', id) ?? []);
  // Passed to the fold list as a function, because that list decides how many people are drawn.
  const crewRows = (people: typeof crew): Child => rowList(people.map(person => crewRow(booking, person)));
  return block(
    { title: 'People', id: 'bk-people' },
    rowGroup(
      'bk-stakeholders',
      `Stakeholders (${stakeholders.length})`,
      rowList(stakeholders.map(contactRow)) ??
        rowNote('No stakeholders added: Edit the booking to add the client’s contacts.'),
    ),
    rowGroup(
      'bk-crew',
      `Crew (${crew.length})`,
      crew.length
        ? foldList(`${booking.id}:crew`, crew, crewRows, redraw)
        : rowNote('No crew assigned: Edit the booking to add people from your Crew page.'),
    ),
    hiresBlock(booking),
  );
}

/**
 * A contact without a name shows a dash, and one without a phone number gets no call button.
 */
const contactRow = ({ name, role, phone }: Stakeholder): HTMLElement =>
  titleRow(
    h('div', null, h('b', null, name || '—'), role && h('p', { class: 'muted small' }, role)),
    phone && h('a', { class: 'btn ghost small', href: telUrl(phone) }, `📞 ${phone}`),
  );
