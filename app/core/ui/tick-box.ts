/** Boxes to tick, outside a form. */
import { h, type Attributes } from '../base/element';

let waiting: (() => void)[] = [];

/** All at once: a page drawn between two of them would take the second tick away for a moment. */
function runAll(): void {
  const changes = waiting;
  waiting = [];
  for (const change of changes) change();
}

/**
 * Storing a change takes longer than a frame once the device holds years of work, and the screen stands still meanwhile.
 * So the tick is shown first.
 */
function onceShown(change: () => void): void {
  waiting.push(change);
  requestAnimationFrame(() => setTimeout(runAll));
  // A window behind another one shows nothing.
  setTimeout(runAll, 100);
}

addEventListener('pagehide', runAll);

/** A check box that hands over its new state. */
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
