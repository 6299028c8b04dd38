/** Asks whether a project whose every stage is complete may be archived. */
import { byId, changeRecord } from '../../core/store/database';
import { oneAtATime } from '../../core/ui/load';
import { afterPaint } from '../../core/ui/redraw';
import { ask, toast } from '../../core/ui/messages';
import type { BookingRef } from '../lists/lines';
import { allComplete } from './checklists';
import { setStage } from './ticks';

/** The question blocks the page, so wait until the tick that completed the project has been painted. */
export const offerArchive = ({ id }: BookingRef): void => void afterPaint().then(() => offer(id));

const offer = oneAtATime(async (id: string): Promise<void> => {
  const booking = byId('bookings', id);
  if (!booking || booking.status === 'Archived' || booking.archiveAsked || !allComplete(booking)) return;
  if (await ask('Every stage of this project is complete. Mark this project archived?')) {
    if (setStage({ id }, 'Archived')) toast('Project archived');
  } else changeRecord('bookings', id, stored => void (stored.archiveAsked = Date.now()));
});
