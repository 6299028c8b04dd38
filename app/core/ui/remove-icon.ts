/** The ✕ that removes a row of a list. */
import { h, type Attributes } from '../base/element';
import { nameFor } from './components';
import { withMarks } from './marks';
import { announce, ask } from './messages';
import { guardDoubleTap } from './tap-guard';

interface Removal {
  /** Names the row's list among the lists on the page. */
  list: string;
  /** Asked before the row is removed. */
  question?: string;
  /** Names the removed row to screen readers. Omit it if there is a question, or if `remove` itself reports the removal. */
  what?: () => string | undefined;
}

/**
 * By keyboard, several rows can be removed one after another: the focus goes on to the next ✕ of the list. After a click,
 * it never does, because a Space that should scroll the page would remove that row too.
 */
export function removeIcon(
  label: string,
  remove: () => void,
  { list, question, what }: Removal,
  more?: Attributes<'button'>,
): HTMLButtonElement {
  const press = async ({ detail }: MouseEvent): Promise<void> => {
    if (question && !(await ask(question))) return;
    // A click made by keyboard has `detail` 0.
    if (!detail) focusNext(list);
    remove();
    if (what) announce(nameFor('Removed', what()));
  };
  // The next row slides under the finger, so a double tap must count once.
  return guardDoubleTap(
    h(
      'button',
      {
        type: 'button',
        class: 'btn ghost icon',
        'aria-label': label,
        'data-removes': list,
        onclick: event => void press(event),
        ...more,
      },
      withMarks('✕'),
    ),
  );
}

/** Moves the focus from a ✕ to the next one of its list. After the last one, it goes to the heading once the row is gone. */
function focusNext(list: string): void {
  const icons = [...document.querySelectorAll<HTMLElement>(`[data-removes="${CSS.escape(list)}"]`)];
  const at = icons.findIndex(icon => icon === document.activeElement);
  if (at >= 0) icons[at + 1]?.focus({ preventScroll: true });
}
