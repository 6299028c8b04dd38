/**
 * Tells whatever shows the clock when to paint: after a change, each second while a shift runs, and when the page comes
 * back. All of it paints for the same moment, so that no two places disagree.
 */
import { subscribe } from '../../core/store/database';
import { running } from '../hours/clocking';

type Paint = (now: number) => void;

const painters = new Set<Paint>();
let listening = false;
let timer = 0;
let pressed = false;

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
  document.addEventListener('pointerdown', () => (pressed = true), true);
  const release = (): void => {
    pressed = false;
    // The click that the release brings comes first.
    setTimeout(paint);
  };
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
