/*
 * Pairs the defaults panel with its state, which the settings section draws together.
 */
import type { SettingsPanel } from '../core/ui/settings-section';
import { defaultsPanel, defaultsState } from './defaults-panel';

export const panels: SettingsPanel[] = [
  { title: 'Field tool defaults', state: defaultsState, draw: defaultsPanel },
];
