/*
 * Enters the booking views, the calendar tiles, the stripboard tool and a settings panel into
 * slots that other modules read. Much of it is entered as a function that imports its module, so
 * that code is fetched when it is needed. `plug` fills the slots, and `start` then preloads the
 * booking page, which in turn loads the tools.
 */
import { onUse, whenIdle } from '../core/ui/load';
import { settingsPanels } from '../core/ui/settings-section';
import { openHoursSheet } from './hours/open';
import { bookingView } from './page/open';
import { tiles, tools, views } from './slots';
import { stripsView } from './stripboard/open';

const pipeline = onUse('the pipeline', () => import('./workflow/pipeline'));

export function plug(): void {
  views.add(10, { id: 'booking', render: bookingView.render });
  views.add(20, { id: 'strips', render: stripsView.render });
  tiles.add(10, {
    icon: '🗂',
    label: 'Pipeline',
    // The chosen booking opens with its own date as the day, so Back leads there. If the
    // pipeline's module is not available, nothing opens.
    open: async go =>
      (await pipeline())?.openPipeline(({ id, date }) => go({ view: 'booking', id, day: date })),
  });
  tiles.add(40, { icon: '📊', label: 'Hours & statistics', open: () => openHoursSheet() });
  tools.add(20, async () => (await import('./page/shots-section')).stripboardTool);
  settingsPanels.add(20, async () => (await import('./settings-panels')).panels);
}

/** Fetches the booking page ahead of the first tap. A failure is shown when the page is opened, not here. */
export const start = (): void => whenIdle(() => void bookingView.preload().catch(console.warn));
