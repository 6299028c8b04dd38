import { monthActions, tools } from '../bookings/slots';
import { db } from '../core/store/database';
import type { SecondaryAction } from '../core/ui/secondary-action';
import { contactSharing, crewActions, gearActions } from '../resources/slots';
import { listenForFiles, showHandedIn } from './handed/handed-in';
import { parkAdd, showAdd } from './receive/parked';

let started = false;

const addFromLink = (what: string): SecondaryAction => ({
  label: '🔗 Add from a link',
  title: `Add ${what} someone shared with you from Zarn`,
  focusKey: 'add-link',
  failure: 'Could not open that',
  open: async () => (await import('./receive/add-from-link')).openAddFromLink(),
});

export function plug(): void {
  parkAdd();
  listenForFiles();
  addEventListener('hashchange', () => {
    if (parkAdd() && started) showAdd();
  });
  tools.add(30, async () => (await import('./send/crew-tool')).crewShareTool);
  contactSharing.add(10, async () => (await import('./send/contact-share')).sharing);
  monthActions.add(10, { ...addFromLink('a booking'), className: 'subactions bk-add-link' });
  crewActions.add(10, addFromLink('a contact card'));
  gearActions.add(20, {
    label: '📤 Share…',
    title: 'Share the list, a kit or chosen items with a workmate, by link or QR code',
    focusKey: 'share',
    shown: () => db.gear.length > 0,
    open: async () => (await import('./send/gear-share')).openGearShare(),
    failure: 'Could not open sharing',
  });
  gearActions.add(30, addFromLink('an equipment list'));
}

export function start(): void {
  started = true;
  showAdd();
  showHandedIn();
}
