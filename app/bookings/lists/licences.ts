/** The music and stock licences bought for a job. */
import { h } from '../../core/base/element';
import type { Booking, Licence } from '../../core/store/model';
import { addFootButton, block, rowList } from '../../core/ui/block';
import type { Field } from '../../core/ui/form/field';
import { detailLine, costText, lineRow } from './block';
import { openLineForm } from './open';

/**
 * Only the title is required, so any other detail of a row can be blank.
 */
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

/**
 * A new licence starts as 'Music', which must remain one of the options for Kind.
 */
const editLicence = (booking: Booking, licence?: Licence): Promise<void> =>
  openLineForm(booking, 'licences', licence ?? { kind: 'Music' }, {
    title: licence ? 'Edit licence' : 'Add licence',
    fields: FIELDS,
  });

/**
 * A booking without licences counts as an empty list, so the heading shows (0). The 🔗 only marks
 * that a source is stored; the address itself is in the form that the row opens. In the second
 * line a cost of 0 is shown, a blank one is left out, and the № appears only with a licence
 * number.
 */
export function licencesBlock(booking: Booking): HTMLElement {
  const { licences = [] } = booking;
  return block(
    { title: `Music & stock licences (${licences.length})`, id: 'bk-licences' },
    rowList(
      licences.map(its =>
        lineRow(
          its.id,
          () => void editLicence(booking, its),
          h('b', null, its.title),
          its.source && h('span', { class: 'pills', title: 'Has a link to its source' }, '🔗'),
          detailLine(its.kind, its.licence && `№ ${its.licence}`, costText(its.cost)),
        ),
      ),
    ),
    addFootButton('+ Add licence', () => void editLicence(booking)),
  );
}
