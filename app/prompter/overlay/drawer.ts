/** The drawer with this screen's settings. On an upright screen, the stage moves up so that the reading line stays in view. */
import { h } from '../../core/base/element';
import { iconButton } from '../../core/ui/components';
import type { SettingsPanel } from '../panel/settings-panel';

export interface ControlsDrawer {
  el: HTMLElement;
  isOpen(): boolean;
  show(open: boolean): void;
  /** Moves the stage again after its reading line has moved. */
  fitStage(): void;
  stop(): void;
}

interface DrawerHost {
  root: HTMLElement;
  stage: HTMLElement;
  top: HTMLElement;
  bottom: HTMLElement;
  /** The button that opens and closes the drawer. */
  toggle: HTMLElement;
  panel: SettingsPanel;
  onOpen: () => void;
}

export function controlsDrawer({
  root,
  stage,
  top,
  bottom,
  toggle,
  panel,
  onOpen,
}: DrawerHost): ControlsDrawer {
  const el = h(
    'section',
    { class: 'pr-panel', 'aria-label': 'Prompter controls', inert: true },
    h(
      'div',
      { class: 'title-row' },
      h('h2', null, 'Controls'),
      iconButton('✕', 'Hide the controls', () => show(false)),
    ),
    panel,
  );
  toggle.ariaExpanded = 'false';
  const upright = matchMedia('(orientation: portrait)');
  let open = false;

  function fitStage(): void {
    stage.style.translate = open && upright.matches ? `0 ${lift()}px` : '';
  }

  /**
   * How far the stage moves up, in px (0 or less). The reading line then sits as far down the strip above the drawer as
   * it sits down the space between the bars.
   */
  function lift(): number {
    const line = stage.querySelector<HTMLElement>('.pr-marker');
    if (!line) return 0;
    const { offsetTop, offsetHeight: height } = line;
    const y = stage.classList.contains('flip') ? stage.offsetHeight - offsetTop - height : offsetTop;
    const from = top.offsetHeight;
    const to = stage.offsetHeight - bottom.offsetHeight;
    const share = Math.min(1, Math.max(0, (y - from) / Math.max(1, to - from - height)));
    return Math.min(0, Math.round(from + share * Math.max(0, el.offsetTop - from - height) - y));
  }

  function show(wanted: boolean): void {
    if (wanted === open) return;
    if (wanted) {
      onOpen();
      panel.redraw();
    }
    open = wanted;
    const hadFocus = el.contains(document.activeElement);
    el.classList.toggle('open', open);
    el.inert = !open;
    toggle.ariaPressed = toggle.ariaExpanded = String(open);
    fitStage();
    if (!open && hadFocus) root.focus({ preventScroll: true });
  }

  /** The drawer and the rating box lie between the bars, which wrap on a narrow screen. */
  const resized = new ResizeObserver(() => {
    root.style.setProperty('--top', `${top.offsetHeight}px`);
    root.style.setProperty('--bottom', `${bottom.offsetHeight}px`);
    fitStage();
  });
  for (const element of [root, top, bottom]) resized.observe(element);

  return { el, isOpen: () => open, show, fitStage, stop: () => resized.disconnect() };
}
