/** The section bar stays in reach while the page scrolls: it slides away on the way down, and comes back on the way up. */
import { sheetOpen } from '../core/ui/sheet';

const HELD = 600;

/** Gives the way to bring the bar back. With `hold`, it also stays through a scroll that the app makes itself. */
export function tuckOnScroll(bar: HTMLElement): (hold?: boolean) => void {
  let heldUntil = 0;
  const show = (hold?: boolean): void => {
    bar.classList.remove('tucked');
    if (hold === true) heldUntil = performance.now() + HELD;
  };
  let lastY = window.scrollY;
  let frameAsked = false;
  const onScroll = (): void => {
    frameAsked = false;
    const y = window.scrollY;
    const moved = y - lastY;
    lastY = y;
    if (y <= bar.offsetHeight || moved < -6) show();
    else if (moved > 6 && performance.now() > heldUntil && !sheetOpen()) bar.classList.add('tucked');
  };
  addEventListener(
    'scroll',
    () => {
      if (frameAsked) return;
      frameAsked = true;
      requestAnimationFrame(onScroll);
    },
    { passive: true },
  );
  bar.addEventListener('focusin', () => show());
  // Whatever is scrolled into view lands below the bar, not under it.
  new ResizeObserver(() => {
    document.documentElement.style.scrollPaddingTop = `${bar.offsetHeight + 12}px`;
  }).observe(bar);
  return show;
}
