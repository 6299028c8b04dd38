import { enabled, onChange } from './config';
import { lockNow } from './lifecycle';

/** Wires the top bar's padlock, which is shown only while a PIN is set. */
export function initLockButton(button: HTMLElement): void {
  const paint = (): void => void (button.hidden = !enabled());
  paint();
  onChange(paint);
  button.addEventListener('click', lockNow);
}
