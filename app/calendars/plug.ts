import { summaryActions, tiles } from '../bookings/slots';
import { outlookConnected } from '../cloudsync/events';
import { setAuxWriter } from '../core/store/cloud';
import { db, subscribe } from '../core/store/database';
import { lsGet } from '../core/store/device';
import { unsealed } from '../core/store/unsealed';
import { onUse } from '../core/ui/load';
import { settingsPanels } from '../core/ui/settings-section';

export function plug(): void {
  const panel = onUse('the calendar settings', () => import('./panel/panel'));
  setAuxWriter(async () => (await import('./ics')).feedFile());
  tiles.add(50, {
    icon: '📆',
    label: 'Calendar & email',
    open: async () => (await panel())?.openCalendarSheet(),
  });
  summaryActions.add(10, async () => (await import('./add/actions')).calendarActions);
  settingsPanels.add(20, async () => (await import('./settings-panels')).panels);
}

export function start(): void {
  const syncIfDue = whenLinked('syncIfDue');
  subscribe(syncIfDue);
  addEventListener('online', syncIfDue);
  document.addEventListener('visibilitychange', syncIfDue);
  // The user may be coming back from their calendar app.
  unsealed.on(whenLinked('syncSoon'));
  outlookConnected.on(whenLinked('syncSoon'));
  syncIfDue();
}

/** The sync code is imported only if a calendar is linked. If the import fails, the next event retries it. */
const whenLinked = (action: 'syncIfDue' | 'syncSoon') => (): void => {
  if (db.calSync.provider || lsGet('huvo-cal-phone'))
    import('./sync/automatic').then(automatic => automatic[action](), console.warn);
};
