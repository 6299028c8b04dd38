/** The music and stock licences bought for a job. */
import { h } from '../../core/base/element';
import type { Booking, Licence } from '../../core/store/model';
import type { Field } from '../../core/ui/form/field';
import { about, addButton, costText, lineCard, lineList } from './block';
import { openLineForm } from './lines';

const FIELDS: Field<keyof Licence>[] = [
  {
    key: 'kind',
    label: 'Kind',
    type: 'select',
    options: ['Music', 'Stock footage', 'Stock photo', 'Font', 'Sound effects', 'Other'],
  },
  { key: 'title', label: 'Title / track', required: true },
  { key: 'licence', label: 'Licence number / plan' },
  { key: 'source', label: 'Source (site or receipt link)', type: 'url' },
  { key: 'cost', label: 'Cost', type: 'number' },
];

const editLicence = (booking: Booking, licence?: Licence): Promise<void> =>
  openLineForm(booking, 'licences', licence ?? { kind: 'Music' }, {
    title: licence ? 'Edit licence' : 'Add licence',
    fields: FIELDS,
  });

export function licencesBlock(booking: Booking): HTMLElement {
  const { licences = [] } = booking;
  return h(
    'section',
    { id: 'bk-licences' },
    h('h2', null, `Music & stock licences (${licences.length})`),
    lineList(
      licences.map(its =>
        lineCard(
          its.id,
          () => void editLicence(booking, its),
          h('b', null, its.title),
          its.source && h('span', { class: 'mark', title: 'Has a link to its source' }, '🔗'),
          about(its.kind, its.licence && `№ ${its.licence}`, costText(its.cost)),
        ),
      ),
    ),
    addButton('+ Add licence', () => void editLicence(booking)),
  );
}
