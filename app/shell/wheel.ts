/** Browsers change a focused number input on wheel events, so scrolling past one could change an amount unnoticed. */
export function ignoreWheelOnNumberInputs(): void {
  document.addEventListener(
    'wheel',
    ({ target }) => {
      // The wheel only changes an input that has the focus.
      if (target instanceof HTMLInputElement && target.type === 'number') target.blur();
    },
    { passive: true },
  );
}
