/** The Settings panel for break notifications. */
import { h } from '../../core/base/element';
import { selfDrawn } from '../../core/ui/redraw';
import {
  closedToo,
  notifyPrefs,
  permission,
  requestPermission,
  setNotifyPrefs,
  supported,
  type NotifyPrefs,
} from './notify';

/**
 * `closedToo` is settled when the notify module loads, so this text and the next can be chosen
 * once.
 */
const BLOCKED = closedToo()
  ? 'Notifications are switched off for Zarn in the phone’s own settings. Allow them there first.'
  : 'Notifications are blocked for this page. Allow them in the browser’s settings first, most often behind the mark beside the address.';

const WHEN = closedToo()
  ? 'Notifications also come while Zarn is closed.'
  : 'Notifications come while Zarn is open, also behind other windows. A phone may put Zarn to sleep there: a lit screen keeps it awake.';

/**
 * Builds the panel's rows from the current preferences and permission, and builds them again after
 * each change. Rows that don't apply come out as `false`.
 */
export const noticesPanel = (): HTMLElement =>
  selfDrawn(h('div', { class: 'stack' }), draw => {
    const prefs = notifyPrefs();
    const allowed = permission();
    // The stored preference can outlast the permission, for instance when the user withdraws it in
    // the browser, so the box is ticked only if both hold.
    const on = prefs.enabled && allowed === 'granted';

    const tick = (words: string, checked: boolean, change: (checked: boolean) => unknown): HTMLElement => {
      const box = h('input', {
        type: 'checkbox',
        checked,
        // Waits for the change before redrawing, because `requestPermission` may have to wait for
        // the user's answer. If the prompt is refused, `on` is still false, and the redraw
        // replaces the ticked box with the `BLOCKED` text.
        onchange: async () => {
          await change(box.checked);
          draw();
        },
      });
      return h('label', { class: 'check' }, box, h('span', null, words));
    };
    // Passes a patch with one key, so the other preferences keep their values.
    const keep = (key: keyof NotifyPrefs) => (checked: boolean) => setNotifyPrefs({ [key]: checked });

    return [
      !supported()
        ? h(
            'p',
            { class: 'muted' },
            'This browser has no notifications. The clock still tells the end of a break while Zarn is open.',
          )
        : allowed === 'denied'
          ? h('p', { class: 'warn' }, BLOCKED)
          : h(
              'div',
              null,
              tick('Tell me when a break is over', on, checked =>
                checked ? requestPermission() : setNotifyPrefs({ enabled: false }),
              ),
              on && tick('And two minutes before', prefs.early, keep('early')),
            ),
      'wakeLock' in navigator && tick('Keep the screen lit during a break', prefs.wake, keep('wake')),
      supported() && h('p', { class: 'hint' }, WHEN),
    ];
  });
