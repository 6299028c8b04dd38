/** Creates a number input that calls `onType` on every keystroke, so that a running tool updates immediately. */
import { h, type Attributes } from '../../core/base/element';

export function numberBox(
  label: string,
  value: number,
  onType: (value: number) => void,
  more: Attributes<'input'> = {},
): HTMLInputElement {
  const box: HTMLInputElement = h('input', {
    type: 'number',
    step: 'any',
    'aria-label': label,
    value,
    oninput: () => onType(Number(box.value)),
    ...more,
  });
  return box;
}
