/** Moves the text by finger, mouse, wheel and trackpad. */
import { hold } from '../../core/ui/hold';
import { P } from '../settings';
import type { StageListeners } from './stage';

/** The parts of the stage that the text's input needs. */
export interface ScrollHost extends Pick<StageListeners, 'onHold' | 'onLine'> {
  el: HTMLElement;
  /** The reading line's element. */
  readingLine: HTMLElement;
  loaded(): boolean;
  position(): number;
  /** Moves the text, within the script. */
  moveTo(position: number): void;
  rowHeight(): number;
  report(): void;
  toggle(): void;
}

export interface Scrolling {
  /** Whether the user is moving the text, so that a running stage has to wait. */
  active(now: number): boolean;
  stop(): void;
}

/** How far a press may move and still be a tap, in px. */
const TAP_SLACK = 8;
const HOLD_MS = 550;
/** A long press also fires `contextmenu`, which is no right-click. */
const AFTER_TOUCH_MS = 1500;
/** How long a running stage waits after the last wheel event. */
const WHEEL_PAUSE_MS = 250;
/** Wheel deltas of at least this many px come from a mouse, and are smoothed. Smaller ones come from a trackpad. */
const NOTCH = 40;
/** After this many seconds, a glide has 37% of its distance left. */
const GLIDE = 0.07;

export function scrollByHand(host: ScrollHost): Scrolling {
  const { el } = host;
  let press: { id: number; x: number; y: number; from: number; movable: boolean; dragged: boolean } | null =
    null;
  let touchedAt = -Infinity;
  let pausedUntil = 0;
  /** The distance still to glide. */
  let glide = 0;
  let gliding = 0;

  const lineUnder = (target: EventTarget | null): string | undefined =>
    (target as Element).closest<HTMLElement>('.pr-line')?.dataset.id;

  el.addEventListener('pointerdown', event => {
    const mouse = event.pointerType === 'mouse';
    if (!mouse) touchedAt = event.timeStamp;
    if (event.button !== 0 || !event.isPrimary) return;
    const { pointerId: id, clientX: x, clientY: y } = event;
    press = { id, x, y, from: host.position(), movable: !mouse || P.wheel, dragged: false };
  });
  el.addEventListener('pointermove', event => {
    if (press?.id !== event.pointerId) return;
    // The mouse was released outside the stage.
    if (!event.buttons) return void (press = null);
    const distance = event.clientY - press.y;
    if (!press.dragged) {
      if (Math.hypot(event.clientX - press.x, distance) <= TAP_SLACK) return;
      press.dragged = true;
      el.setPointerCapture(press.id);
    }
    if (press.movable) host.moveTo(press.from + (P.flip ? distance : -distance));
  });
  el.addEventListener('pointerup', event => {
    if (press?.id !== event.pointerId) return;
    const { dragged } = press;
    press = null;
    if (dragged) host.report();
    else host.toggle();
  });
  el.addEventListener('pointercancel', () => (press = null));

  const { onHold, onLine } = host;
  if (onHold)
    hold(el, HOLD_MS, ({ target }) => {
      if (press?.dragged) return;
      press = null;
      const id = lineUnder(target);
      if (id) onHold(id);
    });
  el.addEventListener('contextmenu', event => {
    event.preventDefault();
    if (event.timeStamp - touchedAt < AFTER_TOUCH_MS) return;
    // A Ctrl-click on a Mac begins like a tap.
    press = null;
    const { top, bottom } = host.readingLine.getBoundingClientRect();
    const id = lineUnder(event.target);
    if (event.clientY > top - 4 && event.clientY < bottom + 4) onLine?.('menu');
    else if (id) onHold?.(id);
  });

  el.addEventListener(
    'wheel',
    event => {
      event.preventDefault();
      // A wheel event with Ctrl is a pinch on a trackpad.
      if (!P.wheel || !host.loaded() || !event.deltaY || event.ctrlKey) return;
      const inPixels = event.deltaMode === WheelEvent.DOM_DELTA_PIXEL;
      const inRows = event.deltaMode === WheelEvent.DOM_DELTA_LINE;
      const unit = inPixels ? 1 : inRows ? host.rowHeight() : 0.9 * el.clientHeight;
      const distance = event.deltaY * unit * (P.flip ? -1 : 1);
      pausedUntil = performance.now() + WHEEL_PAUSE_MS;
      if (inPixels && Math.abs(distance) < NOTCH && !gliding) return host.moveTo(host.position() + distance);
      glide += distance;
      if (!gliding) glideOn();
    },
    { passive: false },
  );

  function glideOn(before?: number): void {
    gliding = requestAnimationFrame(now => {
      const seconds = before === undefined ? 1 / 60 : Math.min(0.05, (now - before) / 1000);
      const step = Math.abs(glide) < 0.5 ? glide : glide * (1 - Math.exp(-seconds / GLIDE));
      const wanted = host.position() + step;
      glide -= step;
      host.moveTo(wanted);
      // Stop at the top and at the end of the script.
      if (host.position() !== wanted) glide = 0;
      if (glide) glideOn(now);
      else gliding = 0;
    });
  }

  return {
    active: now => !!press?.dragged || now < pausedUntil,
    stop() {
      cancelAnimationFrame(gliding);
      gliding = glide = 0;
    },
  };
}
