/** The form of a banner: one line across the board. */
import { uid } from '../../core/base/text';
import type { Booking } from '../../core/store/model';
import { openForm } from '../../core/ui/form/form';
import type { Banner } from '../board';
import { moveToDay, saveBoard } from './board-changes';
import { focusNeighbour, focusNext } from './focus';
import { dayOptions } from './scene-form';

interface Typed {
  text: string;
  /** Only a new one is put into a day. */
  day?: string;
}

export function editBanner(booking: Booking, banner?: Banner): void {
  openForm<Typed>({
    title: banner ? 'Banner' : 'Add a banner',
    saveLabel: banner ? 'Save' : 'Add',
    fields: [
      {
        key: 'text',
        label: 'Banner text',
        required: true,
        wide: true,
        placeholder: 'e.g. Company move to the harbour · Lunch · Night shoot',
      },
      !banner && { key: 'day', label: 'Shooting day', type: 'select', options: dayOptions(booking) },
    ],
    values: { text: banner?.text ?? '', ...(!banner && { day: '0' }) },
    onSave(values, lay) {
      const id = banner?.id ?? uid();
      // A new one is mostly moved on from the end of its day, which can be far from here.
      focusNext(`b${id}`, { follow: !banner });
      saveBoard(booking, board => {
        const stored = board.list.find((item): item is Banner => item.id === id && item.type === 'banner');
        if (stored) Object.assign(stored, lay({ text: stored.text }));
        // One removed while its form was open comes back.
        else {
          const added: Banner = { id, type: 'banner', text: values.text };
          board.list = moveToDay([...board.list, added], id, Number(values.day ?? 0));
        }
      });
    },
    onDelete:
      banner &&
      (() => {
        focusNeighbour(booking, banner.id);
        saveBoard(booking, board => void (board.list = board.list.filter(({ id }) => id !== banner.id)));
      }),
  });
}
