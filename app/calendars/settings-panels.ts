/*
 * Offers the calendar panel for the settings, with a summary of what is linked.
 */
import { joinWithDots } from '../core/base/text';
import { db } from '../core/store/database';
import type { SettingsPanel } from '../core/ui/settings-section';
import { calendarPanel } from './panel/panel';
import { LINKS, SERVICE_NAMES } from './sync/links';

function state(): string {
  // A link without a service yields `[]`, which `flatMap` drops.
  const linked = Object.values(LINKS).flatMap(link => link.service() ?? []);
  return joinWithDots(...linked.map(service => SERVICE_NAMES[service]), db.calSync.feed && 'Live feed');
}

export const panels: SettingsPanel[] = [{ title: 'Calendar & email', state, draw: calendarPanel }];
