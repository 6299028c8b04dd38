/**
 * Repaints the clock's views after a change, every second while a shift runs, when the page becomes visible, and after
 * a pointer is released. All views get the same timestamp, so they never disagree.
 */
import { subscribe } from '../../core/store/database';
import { running } from '../hours/clocking';

type Paint = (now: number) => void;

const painters = new Set<Paint>();
let listening = false;
let timer = 0;
let pressed: Node | null = null;

/**
 * Returns true while a pointer is down on these buttons. Callers must not update them then, or the click could run a
 * different action from the one that the user pressed.
 */
export const isPressed = (buttons: HTMLElement): boolean => buttons.contains(pressed);

const visible = (): boolean => document.visibilityState === 'visible';

export function paint(): void {
  const now = Date.now();
  for (const each of Array.from(painters)) each(now);
}

/** Runs the interval only while the page is visible and a shift is running. */
function restartTimer(): void {
  clearInterval(timer);
  if (visible() && running()) timer = window.setInterval(paint, 1000);
}

function changed(): void {
  restartTimer();
  paint();
}

function listen(): void {
  listening = true;
  subscribe(changed);
  document.addEventListener('visibilitychange', () => (visible() ? changed() : restartTimer()));
  trackPointer();
}

/** How long to wait after pointerup for the click, in ms. Some releases never fire one. */
const CLICK_WAIT_MS = 200;

function trackPointer(): void {
  let release = 0;
  const over = (): void => {
    clearTimeout(release);
    pressed = null;
    paint();
  };
  const press = ({ target }: Event): void => {
    clearTimeout(release);
    pressed = target as Node;
  };
  document.addEventListener('pointerdown', press, true);
  for (const end of ['pointerup', 'pointercancel'])
    document.addEventListener(end, () => (release = window.setTimeout(over, CLICK_WAIT_MS)), true);
  // This listener runs in the bubble phase, after the button's own click handler.
  document.addEventListener('click', over);
}

/** Registers a callback that repaints a clock view. Returns a function that removes it. */
export function onTick(each: Paint): () => void {
  if (!listening) listen();
  painters.add(each);
  restartTimer();
  return () => painters.delete(each);
}
