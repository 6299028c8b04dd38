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
      ...(banner
        ? []
        : [{ key: 'day', label: 'Shooting day', type: 'select' as const, options: dayOptions(booking) }]),
    ],
    values: { text: banner?.text ?? '', ...(!banner && { day: '0' }) },
    onSave({ text, day }) {
      const saved: Banner = { id: banner?.id ?? uid(), type: 'banner', text };
      focusNext(`b${saved.id}`);
      saveBoard(booking, board => {
        const at = board.list.findIndex(({ id }) => id === saved.id);
        if (at >= 0) board.list[at] = saved;
        else board.list = moveToDay([...board.list, saved], saved.id, Number(day ?? 0));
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
