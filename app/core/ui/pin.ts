/** PIN validation, and the input used for every PIN. */
import { h } from '../base/element';

export const PIN_MIN = 4;
export const PIN_MAX = 20;
export const PIN_RULE = `${PIN_MIN} to ${PIN_MAX} digits.`;

const ALLOWED = new RegExp(`^[0-9]{${PIN_MIN},${PIN_MAX}}$`);

/** Returns the problem with a PIN or its repeat, or "" if it is valid. */
export function pinProblem(pin: string, again?: string): string {
  if (!ALLOWED.test(pin)) return `Use ${PIN_RULE}`;
  return again === undefined || again === pin ? '' : 'The two PINs differ.';
}

/**
 * The input accepts more digits than a PIN may have, so that a long PIN gets an error instead of being cut silently.
 */
export const pinField = (label: string, enterKeyHint = 'done'): HTMLInputElement =>
  h('input', {
    type: 'password',
    class: 'pin-input',
    inputMode: 'numeric',
    // This keeps password managers from offering to save the PIN.
    autocomplete: 'one-time-code',
    maxLength: 64,
    placeholder: label,
    'aria-label': label,
    enterKeyHint,
  });
