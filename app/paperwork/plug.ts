import { lazyView } from '../bookings/lazy-view';
import { viewState } from '../bookings/navigation';
import { beforeLeaving, checklistArrows, tiles, tools, views, workBlocks } from '../bookings/slots';
import { plugSettlement } from '../core/store/merge-payments';
import { onUse, whenIdle } from '../core/ui/load';
import { settingsPanels } from '../core/ui/settings-section';
import { commitDraft, saveDraftOnLeaving } from './callsheet/open-draft';
import { settledAfterMerge } from './money/paid';

export function plug(): void {
  plugSettlement(settledAfterMerge);
  plugCallSheets();
  plugMoney();
}

/** A reminder that can't be fetched now is shown at a later start. */
export const start = (): void =>
  whenIdle(() => void import('./money/nudge').then(({ moneyNudge }) => moneyNudge(), console.warn));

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

function plugMoney(): void {
  const overview = onUse('the money overview', () => import('./money/overview-sheet'));
  const { render } = lazyView({
    name: 'quote and invoice page',
    className: 'cs-page money-page',
    async load() {
      const { moneyPage } = await import('./money/page');
      return (booking, go) => moneyPage(booking, viewState.kind ?? 'quote', go);
    },
  });
  views.add(40, { id: 'money', render });
  tiles.add(30, {
    icon: '💰',
    label: 'Money',
    open: async go =>
      (await overview())?.openMoney(({ id, date, quote, invoice }) =>
        go({ view: 'money', id, day: date, kind: invoice && !quote ? 'invoice' : 'quote' }),
      ),
  });
  workBlocks.add(10, async () => (await import('./money/budget/budget-block')).budgetWork);
  workBlocks.add(20, async () => (await import('./money/money-block')).moneyWork);
  for (const kind of ['quote', 'invoice'] as const)
    checklistArrows.add(20, { action: kind, open: ({ id }, go) => go({ view: 'money', id, kind }) });
  settingsPanels.add(20, async () => (await import('./money/settings/billing-panel')).panels);
}
