import { h } from '../core/base/element';
import { button, iconButton } from '../core/ui/components';
import { underCover } from '../core/ui/cover';
import { announce, keepToastsClear } from '../core/ui/messages';
import { reloadNow } from './reload';
import './update-bar.css';

/** Shows the bar that offers a newer build. Once closed, it stays away until the page is reloaded. */
export function showBar(): void {
  const bar = h(
    'div',
    { class: 'page-bar update-bar', role: 'status' },
    h('span', null, 'Zarn has been updated.'),
    button('Reload for the new version', reloadNow, 'small'),
    iconButton('✕', 'Not now', () => {
      const hadFocus = bar.contains(document.activeElement);
      bar.remove();
      if (hadFocus) document.getElementById('page')?.focus({ preventScroll: true });
    }),
  );
  document.body.append(underCover(bar));
  keepToastsClear();
  announce('A new version of Zarn is ready. Reload to use it.');
}
