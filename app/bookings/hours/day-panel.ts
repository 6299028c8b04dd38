/** The Settings panel for the standard working day and the default approved break. */
import { h } from '../../core/base/element';
import { numberSetting } from '../../core/ui/number-setting';
import { defaultBreak, saveDefaultBreak, saveStandardDay, standardDay } from './settings';

/**
 * Each field gets a function to read its setting and one to save it, so the panel holds no values
 * itself. The default break applies only to bookings without their own.
 */
export const dayPanel = (): HTMLElement =>
  h(
    'div',
    { class: 'fields' },
    numberSetting({
      label: 'Standard day (hours)',
      hint: 'What goes beyond it counts as overtime.',
      min: 1,
      max: 24,
      read: standardDay,
      save: saveStandardDay,
    }),
    numberSetting({
      label: 'Approved break a day (minutes)',
      hint: 'For a booking that sets none of its own.',
      min: 1,
      read: defaultBreak,
      save: saveDefaultBreak,
    }),
  );

/**
 * Reads both settings anew on each call, giving for example "10 h day · 30 min break".
 */
export const dayState = (): string => `${standardDay()} h day · ${defaultBreak()} min break`;
