import type { Booking } from '../../core/store/model';
import { button } from '../../core/ui/components';
import { lazyOpener } from '../../core/ui/secondary-action';

/** The crew share's button in the booking's row of tools. */
export const crewShareTool = (booking: Booking): HTMLElement =>
  button(
    '👥 Share with crew',
    lazyOpener('Could not open sharing', async () => (await import('./crew-share')).openCrewShare(booking)),
    '',
    { 'data-fk': 'tool:crew-share' },
  );
