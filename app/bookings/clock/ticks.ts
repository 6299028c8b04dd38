/**
 * Tells whatever shows the clock when to paint: after a change, each second while a shift runs, when the page comes back,
 * and when a press is over. All of it paints for the same moment, so that no two places disagree.
 */
import { subscribe } from '../../core/store/database';
import { running } from '../hours/clocking';

type Paint = (now: number) => void;

const painters = new Set<Paint>();
let listening = false;
let timer = 0;
let pressed: Node | null = null;

/** Whether a press is on these buttons. One that changed under a finger would do what nobody asked for. */
export const underPress = (buttons: HTMLElement): boolean => buttons.contains(pressed);

const visible = (): boolean => document.visibilityState === 'visible';

export function paint(): void {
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
  hearPresses();
}

/** By then a release has brought its click, where it brings one. */
const CLICK = 200;

function hearPresses(): void {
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
    document.addEventListener(end, () => (release = window.setTimeout(over, CLICK)), true);
  // Last of all, once the press has done what its button said.
  document.addEventListener('click', over);
}

/** @returns the way to stop */
export function onTick(each: Paint): () => void {
  if (!listening) listen();
  painters.add(each);
  settle();
  return () => painters.delete(each);
}
