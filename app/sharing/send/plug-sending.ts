/*
 * Registers the sharing actions with the bookings and resources slots, loading their code by
 * dynamic import when it is needed.
 */
import { tools } from '../../bookings/slots';
import { db } from '../../core/store/database';
import { contactSharing, gearActions } from '../../resources/slots';

export function plugSending(): void {
  tools.add(30, async () => (await import('./crew-tool')).crewShareTool);
  gearActions.add(20, {
    label: '📤 Share…',
    title: 'Share the list, a kit or chosen items with a workmate, by link or QR code',
    focusKey: 'share',
    // A function, so that it can follow the list as it grows or empties.
    shown: () => db.gear.length > 0,
    open: async () => (await import('./gear-share')).openGearShare(),
    failure: 'Could not open sharing',
  });
  contactSharing.add(10, async () => (await import('./contact-share')).sharing);
}
