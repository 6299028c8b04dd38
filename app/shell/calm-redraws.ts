/** When a page may be drawn again: once for a burst of changes, and never under a press or a word being put together. */

/** A page drawn again between a press and its release takes the pressed control away, and its click never comes. */
const PRESS = 700;

/** Gives the way to ask for a redraw. */
export function calmRedraws(draw: () => void): () => void {
  let queued = false;
  let downAt = 0;
  let heldBack = false;
  let heldTimer = 0;
  /** The box that an input method is putting a word together in: drawn away, it would lose the word. */
  let composing: EventTarget | null = null;

  function queue(): void {
    if (queued) return;
    queued = true;
    queueMicrotask(run);
  }

  function run(): void {
    queued = false;
    if (composing && composing === document.activeElement) {
      heldBack = true;
      return;
    }
    const pressed = downAt ? Date.now() - downAt : PRESS;
    if (pressed >= PRESS) return draw();
    if (!heldBack) heldTimer = window.setTimeout(release, PRESS - pressed);
    heldBack = true;
  }

  function release(): void {
    downAt = 0;
    clearTimeout(heldTimer);
    if (!heldBack) return;
    heldBack = false;
    // On a fresh task: the click that the release brings comes first.
    setTimeout(queue);
  }

  document.addEventListener('pointerdown', () => (downAt = Date.now()), true);
  document.addEventListener('pointerup', release, true);
  document.addEventListener('pointercancel', release, true);
  document.addEventListener('compositionstart', event => (composing = event.target), true);
  document.addEventListener(
    'compositionend',
    () => {
      composing = null;
      release();
    },
    true,
  );
  return queue;
}
