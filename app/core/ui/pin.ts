/** What a PIN may be, and the box that every PIN is typed in. */
import { h } from '../base/element';

export const PIN_MIN = 4;
export const PIN_MAX = 20;
export const PIN_RULE = `${PIN_MIN} to ${PIN_MAX} digits.`;

const ALLOWED = new RegExp(`^[0-9]{${PIN_MIN},${PIN_MAX}}$`);

/** What is wrong with a PIN, or with its repeat where it was typed twice. Nothing when it will do. */
export function pinProblem(pin: string, again?: string): string {
  if (!ALLOWED.test(pin)) return `Use ${PIN_RULE}`;
  return again === undefined || again === pin ? '' : 'The two PINs differ.';
}

/** It takes more than a PIN may have, so that one typed too long is refused in words, not cut short unseen. */
export const pinField = (label: string, enterKeyHint = 'done'): HTMLInputElement =>
  h('input', {
    type: 'password',
    class: 'pin-input',
    inputMode: 'numeric',
    // So that no password manager offers to keep it.
    autocomplete: 'one-time-code',
    maxLength: 64,
    placeholder: label,
    'aria-label': label,
    enterKeyHint,
  });
