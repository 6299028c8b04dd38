/** The fields for choosing a PIN, shared by the first set-up and the offer of a longer one. */
import { h } from '../core/base/element';
import { pinField, pinProblem } from '../core/ui/pin';

interface NewPinFields {
  pin: HTMLInputElement;
  again: HTMLInputElement;
  /** The error line. */
  alert: HTMLElement;
  /** Shows a problem and focuses the field that it concerns. */
  complain: (problem: string, field: HTMLElement) => void;
  /** Returns the new PIN if it is ready to save. Otherwise moves on to the repeat field or shows the problem. */
  validate: () => string | null;
}

export function newPinFields(): NewPinFields {
  const pin = pinField('New PIN', 'next');
  const again = pinField('Repeat the PIN', 'done');
  const alert = h('p', { class: 'problem', role: 'alert' });

  function complain(problem: string, field: HTMLElement): void {
    alert.textContent = problem;
    field.focus();
  }

  function validate(): string | null {
    const invalid = pinProblem(pin.value);
    const mismatch = pinProblem(pin.value, again.value);
    if (invalid) complain(invalid, pin);
    else if (mismatch) complain(again.value ? mismatch : '', again);
    else {
      alert.textContent = '';
      return pin.value;
    }
    return null;
  }

  return { pin, again, alert, complain, validate };
}

export const forgottenPinWarning = (): HTMLElement =>
  h(
    'p',
    { class: 'lock-warning' },
    'A forgotten PIN cannot be recovered. The way back is to erase this device and restore from your cloud storage or a backup, so keep one of those current.',
  );

export const couldNotSetPin = (failure: unknown): string =>
  `Could not set the PIN: ${(failure as Error).message}`;
