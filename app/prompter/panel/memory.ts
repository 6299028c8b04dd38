/** Which of the panel's tabs and twirl-downs are open on this device. */
import { isObject } from '../../core/base/value';
import { lsJson, lsSet } from '../../core/store/device';

const TAB_IDS = ['script', 'format', 'other'] as const;
export type PanelTabId = (typeof TAB_IDS)[number];

export interface PanelMemory {
  tab: PanelTabId;
  /** Whether a twirl-down is open, by its id. */
  open: Record<string, boolean>;
}

const KEY = 'huvo-prompter-ui';

export function readPanelMemory(): PanelMemory {
  const read = lsJson(KEY);
  const stored = isObject(read) ? read : {};
  return {
    tab: TAB_IDS.find(id => id === stored.tab) ?? 'format',
    open: { show: true, text: true, count: true, ...(isObject(stored.open) ? stored.open : {}) },
  };
}

export const storePanelMemory = (memory: PanelMemory): void => void lsSet(KEY, JSON.stringify(memory));
