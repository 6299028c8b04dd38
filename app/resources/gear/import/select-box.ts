import { h, type Attributes } from '../../../core/base/element';

/** A `<select>` that hands over the chosen option's typed value. */
export function selectBox<T extends string | number>(
  options: readonly (readonly [value: T, label: string])[],
  chosen: T,
  onPick: (value: T) => void,
  attributes: Attributes<'select'> = {},
): HTMLSelectElement {
  const select = h(
    'select',
    {
      ...attributes,
      onchange: () => {
        const option = options[select.selectedIndex];
        if (option) onPick(option[0]);
      },
    },
    options.map(([value, label]) => h('option', { value: String(value) }, label)),
  );
  select.value = String(chosen);
  return select;
}
