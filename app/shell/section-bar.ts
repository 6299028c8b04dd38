/** Hides the section bar while the user scrolls down, and shows it when they scroll up. */
import { sheetOpen } from '../core/ui/sheet';

const HELD = 600;

/** Returns a function that shows the bar. With `hold`, it also stays visible during a programmatic scroll. */
export function hideBarOnScroll(bar: HTMLElement): (hold?: boolean) => void {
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
  // Keep elements that are scrolled into view from ending up under the bar.
  const keepClear = (): void => {
    document.documentElement.style.scrollPaddingTop = `${bar.offsetHeight + 12}px`;
  };
  // Measure in the next frame: while a stylesheet loads, measuring changes the layout in WebKit, which then reports
  // "ResizeObserver loop completed with undelivered notifications" as an error.
  new ResizeObserver(() => requestAnimationFrame(keepClear)).observe(bar);
  return show;
}
