import { summaryActions } from '../bookings/slots';
import { setAuxWriter } from '../core/store/cloud';

export function plug(): void {
  setAuxWriter(async () => (await import('./ics')).feedFile());
  summaryActions.add(10, async () => (await import('./add/actions')).calendarActions);
}
