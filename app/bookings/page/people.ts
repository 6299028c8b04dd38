/** Everyone on a job: the client's side, the crew, and whoever is hired in. */
import { h, type Child } from '../../core/base/element';
import { telUrl } from '../../core/base/links';
import { byId } from '../../core/store/database';
import type { Booking, CrewPerson, Stakeholder } from '../../core/store/model';
import { foldList } from '../../core/ui/fold-list';
import { crewRow } from '../lists/crew-row';
import { hiresBlock } from '../lists/hires';

export function peopleBlock(booking: Booking, redraw: () => void): HTMLElement {
  const { stakeholders = [] } = booking;
  const crew = (booking.crew ?? []).flatMap(id => byId('crew', id) ?? []);
  const rows = (people: CrewPerson[]): Child =>
    h(
      'ul',
      { class: 'card' },
      people.map(person => crewRow(booking, person)),
    );
  return h(
    'section',
    { id: 'bk-people' },
    h('h2', null, 'People'),
    h(
      'section',
      { id: 'bk-stakeholders' },
      h('h3', null, `Stakeholders (${stakeholders.length})`),
      stakeholders.length
        ? h('ul', { class: 'list cards' }, stakeholders.map(contactCard))
        : h(
            'p',
            { class: 'muted small' },
            'No stakeholders added: Edit the booking to add the client’s contacts.',
          ),
    ),
    h(
      'section',
      { id: 'bk-crew' },
      h('h3', null, `Crew (${crew.length})`),
      crew.length
        ? foldList(`${booking.id}:crew`, crew, rows, redraw)
        : h(
            'p',
            { class: 'muted small' },
            'No crew assigned: Edit the booking to add people from your Crew page.',
          ),
    ),
    hiresBlock(booking),
  );
}

const contactCard = ({ name, role, phone }: Stakeholder): HTMLElement =>
  h(
    'li',
    { class: 'card contact' },
    h('div', null, h('b', null, name || '—'), role && h('p', { class: 'muted small' }, role)),
    phone && h('a', { class: 'btn small', href: telUrl(phone) }, `📞 ${phone}`),
  );
