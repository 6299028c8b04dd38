/** The line at which the talent reads. It is dragged by its arrow, and the script stays where it is. */
import { h } from '../../core/base/element';
import { clampMark, MARKS, P, save } from '../settings';
import type { StageListeners } from './stage';

/** The parts of the stage that the reading line needs. */
interface ReadingLineHost extends Pick<StageListeners, 'onLine'> {
  height(): number;
  /** Whether the script is at its very top. */
  atTop(): boolean;
  layOut(): void;
  report(): void;
}

export interface ReadingLine {
  el: HTMLElement;
  /** Applies the settings. */
  showLook(): void;
  place(top: number, height: number): void;
  /** Whether a drag is moving the line over text that has to stay still. */
  keepsText(): boolean;
}

/** How far the arrow may move and still be tapped, in px. */
const TAP_SLACK = 6;
/** Within this distance, the line snaps to a named height. */
const SNAP = 10;

export function readingLine(host: ReadingLineHost): ReadingLine {
  let press: { id: number; y: number; mark: number; atTop: boolean; moved: boolean } | null = null;
  const menu = (): void => host.onLine?.('menu');

  const tip = h('span', { class: 'pr-tip', 'aria-hidden': true });
  const arrow: HTMLElement = h(
    'button',
    {
      type: 'button',
      class: 'pr-handle',
      'aria-label': 'The reading line: drag it up or down, or open its menu',
      // Without this, a click would leave a focus ring in front of the talent.
      onmousedown: event => event.preventDefault(),
      onpointerdown(event) {
        event.stopPropagation();
        if (event.button !== 0 || !event.isPrimary) return;
        press = { id: event.pointerId, y: event.clientY, mark: P.mark, atTop: host.atTop(), moved: false };
        arrow.setPointerCapture(event.pointerId);
      },
      onpointermove(event) {
        if (press?.id === event.pointerId) drag(press, (event.clientY - press.y) * (P.flip ? -1 : 1));
      },
      onpointerup: event => release(event, true),
      onpointercancel: event => release(event, false),
      // A pointer's click is handled on its release. A click by keyboard has `detail` 0.
      onclick: ({ detail }) => detail === 0 && menu(),
      oncontextmenu(event) {
        event.preventDefault();
        event.stopPropagation();
        // After a long press or a Ctrl-click, the release opens the menu.
        if (!press) menu();
      },
    },
    h('span', { class: 'pr-dots', 'aria-hidden': true }, '⋮'),
    tip,
  );
  const el = h('div', { class: 'pr-marker' }, arrow);

  function drag(from: NonNullable<typeof press>, distance: number): void {
    if (!from.moved && Math.abs(distance) < TAP_SLACK) return;
    if (P.lineLock) {
      if (!from.moved) host.onLine?.('locked');
      from.moved = true;
      return;
    }
    from.moved = true;
    const height = host.height();
    const free = clampMark(from.mark + distance / height);
    const mark = MARKS.find(([named]) => Math.abs(named - free) * height <= SNAP)?.[0] ?? free;
    if (mark === P.mark) return;
    P.mark = mark;
    host.layOut();
  }

  function release(event: PointerEvent, tapped: boolean): void {
    if (press?.id !== event.pointerId) return;
    const { moved } = press;
    press = null;
    if (moved && !P.lineLock) {
      save('mark');
      host.report();
    } else if (!moved && tapped) menu();
  }

  return {
    el,
    showLook() {
      const { lineLook, lineBar, lineColour, lineStrength, lineLock } = P;
      Object.assign(el.dataset, {
        look: lineLook,
        bar: lineBar ? 'on' : 'off',
        colour: lineColour,
        strength: lineStrength,
      });
      el.classList.toggle('locked', lineLock);
      tip.textContent = `${lineLock ? 'Locked' : 'Drag to move'} · Right-click for options`;
    },
    place(top, height) {
      el.style.top = `${top}px`;
      el.style.height = `${height}px`;
    },
    keepsText: () => !!press?.moved && !press.atTop,
  };
}
