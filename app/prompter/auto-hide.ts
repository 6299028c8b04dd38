/** Takes the buttons and the mouse pointer out of the talent's sight while the prompter runs. */
import type { StageState } from './stage/stage';

export interface AutoHide {
  /** Shows the buttons and the pointer. While the prompter runs, they go again after a moment. */
  show(): void;
  /** Call on every state of the stage. */
  follow(state: StageState): void;
  stop(): void;
}

const AWAY_MS = 2000;
/** A knock on the desk also moves the mouse. Only a move this far, in px, within this time shows the buttons. */
const NUDGE = 10;
const MOVE_MS = 600;

const isRunning = (state: StageState | undefined): boolean => !!state && (state.playing || state.counting);
const isReading = (state: StageState | undefined): boolean => !!state?.playing && !state.counting;

/**
 * The root gets the classes "away" without its buttons and "no-pointer" without the mouse pointer.
 * @param quiet an element whose use doesn't bring the buttons back
 */
export function hideWhileRunning(root: HTMLElement, quiet?: HTMLElement): AutoHide {
  let last: StageState | undefined;
  let timer = 0;
  let sample: { x: number; y: number; at: number } | null = null;
  const { classList } = root;

  function wait(): void {
    clearTimeout(timer);
    if (!isRunning(last)) return;
    timer = window.setTimeout(() => {
      if (!isRunning(last)) return;
      classList.add('no-pointer');
      // The buttons stay during the countdown.
      if (!last?.counting) classList.add('away');
      sample = null;
    }, AWAY_MS);
  }

  function show(): void {
    classList.remove('away', 'no-pointer');
    sample = null;
    wait();
  }

  const isOutside = (target: EventTarget | null): boolean => !quiet?.contains(target as Node);
  root.addEventListener('pointerdown', ({ target }) => isOutside(target) && show());
  root.addEventListener('focusin', ({ target }) => target !== root && isOutside(target) && show());
  root.addEventListener('pointermove', ({ pointerType, clientX: x, clientY: y, timeStamp: at }) => {
    if (pointerType !== 'mouse') return;
    if (!classList.contains('no-pointer') && !classList.contains('away')) return wait();
    if (!sample || at - sample.at > MOVE_MS) sample = { x, y, at };
    else if (Math.hypot(x - sample.x, y - sample.y) > NUDGE) show();
  });

  return {
    show,
    follow(state) {
      const before = last;
      last = state;
      if (!isRunning(state)) classList.remove('no-pointer');
      else if (!isRunning(before)) {
        classList.add('no-pointer');
        sample = null;
        wait();
      }
      if (isReading(state) && !isReading(before)) wait();
      if (!state.playing && before?.playing !== false) show();
    },
    stop: () => clearTimeout(timer),
  };
}
