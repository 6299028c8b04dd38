/** Browsers count a number box up or down when a wheel turns over it: someone scrolling on would change an amount unseen. */
export function leaveNumbersAlone(): void {
  document.addEventListener(
    'wheel',
    ({ target }) => {
      // Only a box with the focus counts.
      if (target instanceof HTMLInputElement && target.type === 'number') target.blur();
    },
    { passive: true },
  );
}
