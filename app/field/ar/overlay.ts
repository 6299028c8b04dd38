/** The readout and buttons shown on top of the camera image during AR measuring. */
import { h, nodes } from '../../core/base/element';
import { button } from '../../core/ui/components';
import { settleApp } from '../../core/ui/cover';
import { facts } from '../../core/ui/facts';
import './ar.css';

/**
 * `show` is cheap enough to call on every frame, and `remove` may be called more than once.
 */
interface Overlay {
  el: HTMLElement;
  show: (length: string, words: string) => void;
  remove: () => void;
}

export function arOverlay(press: { set: () => void; reset: () => void; done: () => void }): Overlay {
  const length = h('p', { class: 'big' }, '—');
  const words = h('p', null, 'Finding a surface…');
  const set = button('Set point', press.set, 'primary');
  const el = h(
    'div',
    { class: 'ar-view', role: 'dialog', 'aria-modal': true, 'aria-label': 'AR measure' },
    h('div', { class: 'ar-reading' }, length, words),
    h('span', { class: 'crosshair', 'aria-hidden': true }),
    h('div', { class: 'ar-buttons' }, set, button('Reset', press.reset), button('Done', press.done)),
  );
  // Keep a tap on the overlay from also firing a WebXR select event.
  el.addEventListener('beforexrselect', event => event.preventDefault());
  el.addEventListener('keydown', ({ key }) => key === 'Escape' && press.done());
  // Read before the focus moves to the overlay, so that `remove` can give it back.
  const opener = document.activeElement as HTMLElement | null;
  document.body.append(el);
  settleApp();
  // Only an element that is in the document can take the focus, so this comes after the append.
  set.focus();
  return {
    el,
    show(figure, line) {
      length.textContent = figure;
      // Rebuilds the hint only when its text differs, because the AR session calls this for every
      // frame.
      if (words.textContent !== line) words.replaceChildren(...nodes(facts(line)));
    },
    remove() {
      // Closing a session calls this directly and again from its end event. The second call must
      // not move the focus.
      if (!el.isConnected) return;
      el.remove();
      settleApp();
      opener?.focus();
    },
  };
}
