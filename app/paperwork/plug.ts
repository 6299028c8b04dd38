import { lazyView } from '../bookings/lazy-view';
import { beforeLeaving, checklistArrows, tiles, tools, views } from '../bookings/slots';
import { onUse } from '../core/ui/load';
import { commitDraft, saveDraftOnLeaving } from './callsheet/open-draft';

export function plug(): void {
  plugCallSheets();
}

function plugCallSheets(): void {
  const list = onUse('the call sheets', () => import('./callsheet/list'));
  const { render } = lazyView({
    name: 'call sheet',
    className: 'cs-page',
    load: async () => (await import('./callsheet/page')).callSheetPage,
  });
  views.add(30, { id: 'callsheet', render });
  tiles.add(20, {
    icon: '📋',
    label: 'Call sheets',
    open: async go =>
      (await list())?.openCallSheets(({ id, date }) => go({ view: 'callsheet', id, day: date })),
  });
  tools.add(10, async () => (await import('./callsheet/tool')).callSheetTool);
  checklistArrows.add(10, { action: 'callsheet', open: ({ id }, go) => go({ view: 'callsheet', id }) });
  beforeLeaving.add(10, commitDraft);
  saveDraftOnLeaving();
}
