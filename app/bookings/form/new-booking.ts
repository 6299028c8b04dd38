/** The buttons that start a booking, at the head of the month and of a day. */
import { h } from '../../core/base/element';
import { button } from '../../core/ui/blocks';
import { onUse } from '../../core/ui/load';
import { blankBooking, editBooking } from './edit-booking';
import type { Go } from '../navigation';

const templates = onUse('the templates', () => import('./from-template'));

const fromTemplate = async (day: string, go: Go): Promise<void> =>
  (await templates())?.bookFromTemplate(day, go);

export const newBooking = (day: string, go: Go): HTMLElement =>
  h(
    'div',
    { class: 'actions' },
    button('📐 From template', () => fromTemplate(day, go)),
    button('+ New', () => editBooking(blankBooking(day), go), 'primary'),
  );
