/**
 * Keeps the Enter that confirms a Japanese or Chinese word from acting as Enter. Safari reports it after the word is
 * finished, so `isComposing` is false, and only the key code 229 tells.
 */
export function ignoreImeEnter(): void {
  addEventListener(
    'keydown',
    event => {
      if (event.key === 'Enter' && event.keyCode === 229) event.stopImmediatePropagation();
    },
    { capture: true },
  );
}
