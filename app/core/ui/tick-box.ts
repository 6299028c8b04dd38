/** Checkboxes outside a form, which save when they are ticked. */
import { h, type Attributes } from '../base/element';

let waiting: (() => void)[] = [];

/** Run all pending changes together: a re-render between two of them would briefly undo the second tick. */
function runAll(): void {
  const changes = waiting;
  waiting = [];
  for (const change of changes) change();
}

/** Paints the tick before saving it, because saving a large database blocks for longer than a frame. */
function onceShown(change: () => void): void {
  waiting.push(change);
  requestAnimationFrame(() => setTimeout(runAll));
  // Animation frames don't fire in a background window.
  setTimeout(runAll, 100);
}

addEventListener('pagehide', runAll);

/** Renders a checkbox that calls back with its new state. */
export function tickBox(
  attributes: Attributes<'input'>,
  onTick: (checked: boolean) => void,
): HTMLInputElement {
  const box = h('input', {
    ...attributes,
    type: 'checkbox',
    onchange: () => {
      const { checked } = box;
      onceShown(() => onTick(checked));
    },
  });
  return box;
}
