/**
 * Tells whatever shows the clock when to paint: after a change, each second while a shift runs, and when the page comes
 * back. All of it paints for the same moment, so that no two places disagree.
 */
import { subscribe } from '../../core/store/database';
import { running } from '../hours/clocking';
import { CLICK_BY } from './slow-press';

type Paint = (now: number) => void;

const painters = new Set<Paint>();
let listening = false;
let timer = 0;
let pressed = false;
let letGo = 0;

/** A button that changes under a finger would do what nobody asked for. What it does may change once it is let go. */
export const underPress = (): boolean => pressed;

const visible = (): boolean => document.visibilityState === 'visible';

function paint(): void {
  const now = Date.now();
  for (const each of Array.from(painters)) each(now);
}

/** The clock ticks only while there is something to see. */
function settle(): void {
  clearInterval(timer);
  if (visible() && running()) timer = window.setInterval(paint, 1000);
}

function changed(): void {
  settle();
  paint();
}

function listen(): void {
  listening = true;
  subscribe(changed);
  document.addEventListener('visibilitychange', () => (visible() ? changed() : settle()));
  const press = (): void => {
    clearTimeout(letGo);
    pressed = true;
  };
  const done = (): void => {
    clearTimeout(letGo);
    pressed = false;
  };
  const release = (): void => {
    // A press ends with its click, or with none.
    letGo = window.setTimeout(() => {
      done();
      paint();
    }, 2 * CLICK_BY);
  };
  document.addEventListener('click', done, true);
  document.addEventListener('pointerdown', press, true);
  document.addEventListener('pointerup', release, true);
  document.addEventListener('pointercancel', release, true);
}

/** @returns the way to stop */
export function onTick(each: Paint): () => void {
  if (!listening) listen();
  painters.add(each);
  settle();
  return () => painters.delete(each);
}
