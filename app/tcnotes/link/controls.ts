/** What TC Notes shows about the linked device. */
import { h, type Child } from '../../core/base/element';
import { button } from '../../core/ui/components';
import { onUse } from '../../core/ui/load';
import { switchLog } from '../state';
import { link } from './connection';
import './controls.css';
import { logOnLinkedDevice } from './share-log';

const loadSheet = onUse('the device link', () => import('./sheet'));

/** Opens "Link another device". While a device is linked, the button shows its name. */
export function linkDeviceButton(): HTMLElement {
  const linked = link.status === 'connected';
  const words = linked ? link.peer?.name || 'Linked' : 'Link device';
  return button(
    ['🔗 ', h('span', { class: 'tc-peer' }, words)],
    async () => (await loadSheet())?.openLink(),
    linked ? 'ghost tc-link linked' : 'ghost tc-link',
    { 'data-fk': 'link' },
  );
}

/** Offers to open the log that the linked device has open. */
export function followLinkedDeviceNotice(shownId: string): Child {
  const other = logOnLinkedDevice(shownId);
  return (
    other &&
    h(
      'div',
      { class: 'warn mild tc-follow' },
      h('span', null, `${link.peer?.name || 'The linked device'} is on “${other.title}”.`),
      button('Follow', () => switchLog(other.id, 'notes'), 'small', { 'data-fk': 'follow' }),
    )
  );
}
