/** A number that a tool reckons with while it runs: it counts from the letter on that is typed. */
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
