/** Fills the screen for as long as a view is open. */

/**
 * Asks for full screen, and returns the function that leaves it. The whole page is shown full screen, so that sheets and
 * toasts still appear above the view.
 */
export function fillScreen(): () => void {
  let entered = false;
  let closed = false;
  const leave = (): void => {
    closed = true;
    // Leaving can only fail if the user has already left.
    if (entered && document.fullscreenElement) document.exitFullscreen().catch(() => {});
  };
  if (document.fullscreenEnabled && !document.fullscreenElement)
    document.documentElement.requestFullscreen().then(
      () => {
        entered = true;
        if (closed) leave();
      },
      () => {
        // The request was refused. The view also works in a window.
      },
    );
  return leave;
}
