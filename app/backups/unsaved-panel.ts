import { h } from '../core/base/element';
import { subscribe, unsavedReason } from '../core/store/database';
import { button } from '../core/ui/components';
import type { LivePanel } from '../core/ui/settings-section';
import { exportFile } from './backup';

/** Warns that changes exist only in memory, and offers to rescue them as a file. Returns null if all are saved. */
export function unsavedPanel(): LivePanel | null {
  if (!unsavedReason()) return null;
  const el = h(
    'div',
    { class: 'warn stack' },
    h('p', null, unsavedReason(), ' A backup file saved now includes them.'),
    h(
      'div',
      null,
      button('Save a backup file', () => exportFile()),
    ),
  );
  return { el, destroy: subscribe(() => (el.hidden = !unsavedReason())) };
}
