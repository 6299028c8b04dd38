/** What is to be shot: the scenes on the board, and the shots. */
import { h } from '../../core/base/element';
import type { Booking } from '../../core/store/model';
import { shotsBlock } from '../lists/shots';

export const shotsSection = (booking: Booking): HTMLElement =>
  h('section', { id: 'bk-shots' }, h('h2', null, 'Stripboard & shot list'), shotsBlock(booking));
