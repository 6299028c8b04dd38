import { onApple } from '../../core/platform';

/** Whether a key press is Ctrl+K, or ⌘K on an Apple device, where Ctrl+K deletes to the end of the line. */
export const isSearchShortcut = ({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): boolean =>
  key.toLowerCase() === 'k' &&
  !altKey &&
  !shiftKey &&
  (onApple() ? metaKey && !ctrlKey : ctrlKey && !metaKey);
