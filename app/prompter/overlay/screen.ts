/** Gives a view the whole screen, and keeps the screen on, for as long as the view is open. */
import { wakeLock } from '../../core/ui/wake-lock';

/**
 * Takes the screen, and returns the function that gives it back.
 * @param onHidden called when the page is hidden
 */
export function keepFullScreen(onHidden: () => void): () => void {
  const leaveFullScreen = fillScreen();
  const holdScreen = wakeLock();
  const onVisibility = (): void => {
    if (document.hidden) onHidden();
    else void holdScreen(true);
  };
  document.addEventListener('visibilitychange', onVisibility);
  void holdScreen(true);
  return () => {
    document.removeEventListener('visibilitychange', onVisibility);
    void holdScreen(false);
    leaveFullScreen();
  };
}

/**
 * Asks for full screen, and returns the function that leaves it. The whole page is shown full screen, so that sheets and
 * toasts still appear above the view.
 */
function fillScreen(): () => void {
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
