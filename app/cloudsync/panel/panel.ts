/** The storage panel, shown in Settings and in the menu's sheet. */
import { h, nodes } from '../../core/base/element';
import { cloud } from '../../core/store/cloud';
import { subscribe } from '../../core/store/database';
import { calmRedraws } from '../../core/ui/calm-redraws';
import { typedIn } from '../../core/ui/key-guard';
import { redrawKeeping } from '../../core/ui/redraw';
import type { LivePanel } from '../../core/ui/settings-section';
import { who } from '../account';
import { preloadSignIn } from '../google/preload';
import { linkedAdapter } from '../linked';
import { initCloud } from '../start';
import { storageChoices } from './choices';
import { linkedView } from './linked-view';
import './panel.css';

/** The titles of the open folds. Settings replaces its panel at every notice, so this outlives a single panel. */
const opened = new Set<string>();
let panelCount = 0;

export function storagePanel(): LivePanel & { refresh: () => void } {
  preloadSignIn();
  void initCloud();
  const el = h('div', { class: 'storage-panel stack' });
  let rendered: unknown[] = [];

  function refresh(): void {
    rendered = renderedState();
    const adapter = linkedAdapter();
    const hadFocus = el.contains(document.activeElement);
    const isTyping = !!typedIn();
    redrawKeeping(el, () =>
      el.replaceChildren(...nodes(adapter ? linkedView(adapter) : storageChoices(opened, refresh))),
    );
    // Linking and unlinking replace every control. Another window may do it while the user types here.
    if (hadFocus && !isTyping && !el.contains(document.activeElement))
      el.querySelector<HTMLElement>('button:enabled, summary')?.focus({ preventScroll: true });
  }

  const ended = new AbortController();
  const refreshSoon = calmRedraws(refresh, ended.signal);
  const unsubscribe = subscribe(() => {
    if (renderedState().some((value, at) => value !== rendered[at])) refreshSoon();
  });

  function destroy(): void {
    ended.abort();
    unsubscribe();
    panelCount--;
    // A replacement is created in the same task. Without one, the user has left, and the folds start closed next time.
    queueMicrotask(() => {
      if (!panelCount) opened.clear();
    });
  }

  panelCount++;
  refresh();
  return { el, destroy, refresh };
}

const renderedState = (): unknown[] => [cloud.adapter, cloud.status, cloud.error, cloud.notice, who()];
