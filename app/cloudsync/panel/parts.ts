/** Small pieces that the panel's views share. */
import { h, type Attributes, type Child } from '../../core/base/element';
import { labelled } from '../../core/ui/components';

export const note = (...text: Child[]): HTMLElement => h('p', { class: 'muted small' }, text);

export const storageName = (icon: string, name: string): HTMLElement =>
  h('b', { class: 'storage-name' }, h('span', { 'aria-hidden': true }, `${icon} `), h('span', null, name));

/** One way to keep a copy: a heading and what follows it. */
export const option = (icon: string, name: string, ...body: Child[]): HTMLElement =>
  h(
    'div',
    { class: 'storage-option stack', role: 'group', 'aria-label': name },
    storageName(icon, name),
    body,
  );

/** An input that is saved at every keystroke, so that it survives a re-render and closing the sheet. */
export function savedInput(
  label: string,
  value: string | undefined,
  save: (value: string) => void,
  attributes: Attributes<'input'> = {},
): HTMLElement {
  const input: HTMLInputElement = h('input', {
    type: 'text',
    value,
    placeholder: label,
    autocomplete: 'off',
    autocapitalize: 'off',
    oninput: () => save(input.value),
    ...attributes,
  });
  input.spellcheck = false;
  input.setAttribute('autocorrect', 'off');
  return labelled(label, input);
}
