import { h, type Child } from '../../core/base/element';
import './send.css';

/** A labelled checkbox. Unlike `tickBox` it reports at once, so that an outdated link is never on offer. */
export function checkRow(label: Child, checked: boolean, onChange: (checked: boolean) => void): HTMLElement {
  const box: HTMLInputElement = h('input', {
    type: 'checkbox',
    checked,
    onchange: () => onChange(box.checked),
  });
  return h('label', { class: 'check' }, box, h('span', null, label));
}
