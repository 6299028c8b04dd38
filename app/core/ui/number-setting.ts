/** A number that this device keeps for itself, changed in Settings. */
import { h } from '../base/element';
import { labelled } from './blocks';
import { toast } from './messages';
import { saveIfInterrupted } from './save-when-left';

interface NumberSetting {
  label: string;
  hint?: string;
  min?: number;
  max?: number;
  step?: number;
  /** What is kept now, or what stands in for it. */
  read: () => number;
  save: (value: number) => void;
}

/** What can't be kept is told, and the last number comes back. */
export function numberSetting({ label, hint, min, max, step, read, save }: NumberSetting): HTMLElement {
  const box = h('input', {
    type: 'number',
    // Some keypads for decimals have no minus.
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
