import { monthActions } from '../bookings/slots';
import type { SecondaryAction } from '../core/ui/secondary-action';
import { crewActions, gearActions } from '../resources/slots';
import { listenForFiles, showHandedIn } from './handed/handed-in';
import { parkAdd, showAdd } from './receive/parked';
import { plugSending } from './send/plug-sending';

let started = false;

const addFromLink = (what: string): SecondaryAction => ({
  label: '🔗 Add from a link',
  title: `Add ${what} someone shared with you from Zarn`,
  focusKey: 'add-link',
  failure: 'Could not open that',
  open: async () => (await import('./receive/add-from-link')).openAddFromLink(),
});

export function plug(): void {
  plugSending();
  parkAdd();
  listenForFiles();
  addEventListener('hashchange', () => {
    if (parkAdd() && started) showAdd();
  });
  monthActions.add(10, { ...addFromLink('a booking'), className: 'subactions bk-add-link' });
  crewActions.add(10, addFromLink('a contact card'));
  gearActions.add(30, addFromLink('an equipment list'));
}

export function start(): void {
  started = true;
  showAdd();
  showHandedIn();
}
