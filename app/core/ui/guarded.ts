/** Keeps one record that can't be rendered from taking the rest of its page along. */
import { h } from '../base/element';
import { button } from './components';

interface NoticeOptions {
  /** The notice's element, where its parent needs another one than a `div`. */
  tag?: 'li';
  /** Opens the record, so that the user can mend or delete it. */
  open?: () => unknown;
}

/**
 * Renders a record, or a block of a page. If that throws, a notice takes its place.
 * @param name the record's name or the block's title, for the notice
 */
export function guarded<T extends HTMLElement | null>(
  name: string | undefined,
  render: () => T,
  { tag, open }: NoticeOptions = {},
): T | HTMLElement {
  try {
    return render();
  } catch (error) {
    console.error(error);
    return h(
      tag ?? 'div',
      { class: 'warn' },
      h('p', null, `${name ? `“${name}”` : 'This'} can’t be shown, because something in it is damaged.`),
      open && button('Open', open, 'small'),
    );
  }
}
