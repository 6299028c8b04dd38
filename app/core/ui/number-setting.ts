/** A number input in Settings for a device preference. */
import { h } from '../base/element';
import { labelled } from './components';
import { toast } from './messages';
import { saveIfInterrupted } from './save-when-left';

interface NumberSetting {
  label: string;
  hint?: string;
  min?: number;
  max?: number;
  step?: number;
  /** Returns the stored value or its default. */
  read: () => number;
  save: (value: number) => void;
}

/** An invalid value is reported in a toast and replaced by the stored one. */
export function numberSetting({ label, hint, min, max, step, read, save }: NumberSetting): HTMLElement {
  const box = h('input', {
    type: 'number',
    // Some decimal keypads have no minus key.
    inputMode: min !== undefined && min >= 0 ? 'decimal' : null,
    min,
    max,
    step: step ?? 'any',
    value: read(),
    onchange: () => {
      if (isValid()) save(Number(box.value));
      else toast(`${label}: ${box.validationMessage || 'enter a number'}`);
      box.value = String(read());
    },
  });
  const isValid = (): boolean => box.value !== '' && box.validity.valid;
  saveIfInterrupted(box, () => isValid() && Number(box.value) !== read() && save(Number(box.value)));
  return labelled(label, box, hint);
}
