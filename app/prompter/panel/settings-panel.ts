/** Every setting of a prompter screen, under three icons. The host decides where the values come from and go to. */
import { h, nodes, svg } from '../../core/base/element';
import { byId } from '../../core/store/database';
import { facts } from '../../core/ui/facts';
import { haptic } from '../../core/ui/prefs';
import { redrawKeeping } from '../../core/ui/redraw';
import { focusOf, setFocus } from '../log';
import { P, setSetting, type SettingKey } from '../settings';
import { kit, type ChangeSetting, type ReadSettings } from './kit';
import { storePanelMemory, readPanelMemory, type PanelTabId } from './memory';
import './settings-panel.css';
import { formatTab, otherTab, scriptTab, type PanelTab, type TwirlDown } from './tabs';

interface PanelOptions {
  /** Returns the settings to show. By default, this device's. */
  get?: ReadSettings;
  /** Makes a change. By default, to this device's settings. */
  set?: ChangeSetting;
  /** Takes the prompter to a line. Without it, lines can't be looked up. */
  goto?: (line: string) => void;
  /** Opens the script import. Without it, the script can't be replaced. */
  replace?: () => void;
  /** A line of text under the icons. */
  hint?: string;
}

export interface SettingsPanel extends HTMLElement {
  /** Renders the panel again, after a setting was changed elsewhere. */
  redraw(): void;
  /** Opens a tab and one of its twirl-downs, which it returns. */
  show(tab: PanelTabId, twirl?: string): HTMLElement | null;
}

const icon = (...paths: string[]): SVGElement =>
  svg(
    'svg',
    { viewBox: '0 0 24 24', 'aria-hidden': 'true' },
    paths.map(d => svg('path', { d })),
  );

const TABS: readonly [id: PanelTabId, label: string, icon: () => SVGElement, draw: PanelTab][] = [
  ['script', 'Script', () => icon('M6 3h9l4 4v14H6z', 'M9 10h7M9 13.5h7M9 17h5'), scriptTab],
  [
    'format',
    'Format',
    () => icon('M3 19 8.5 5 14 19M5 14.5h7', 'M21 12v7M21 15.5a2.6 3.4 0 1 1-5.2 0 2.6 3.4 0 1 1 5.2 0'),
    formatTab,
  ],
  [
    'other',
    'Other',
    () => icon('M4 7h8M16 7h4M4 12h2M10 12h10M4 17h10M18 17h2', 'M12 5v4M8 10v4M16 15v4'),
    otherTab,
  ],
];

/** @param onChange called with the setting that the user changed, or with "focus" for the choice of speaker */
export function settingsPanel(
  logId: string,
  onChange: (key: SettingKey | 'focus') => void,
  { get = () => P, set = setSetting, goto, replace, hint }: PanelOptions = {},
): SettingsPanel {
  const memory = readPanelMemory();
  let typed = '';
  const tabs = h('div', { class: 'pr-tabs', role: 'group', 'aria-label': 'Settings' });
  const body = h('div', { class: 'pr-body' });
  const panel = h('div', { class: 'pr-prefs' }, tabs, hint && h('p', { class: 'muted small' }, hint), body);

  const change: ChangeSetting = (key, value) => {
    set(key, value);
    haptic();
    draw();
    onChange(key);
  };

  function draw(): void {
    const { scrollTop } = body;
    redrawKeeping(panel, () => {
      tabs.replaceChildren(...TABS.map(tabButton));
      const log = byId('logs', logId);
      const content = TABS.find(([id]) => id === memory.tab)?.[3]({
        settings: get(),
        set,
        change,
        controls: kit(get, change),
        script: log?.script,
        focus: focusOf(log),
        setFocus(speaker) {
          setFocus(logId, speaker);
          draw();
          onChange('focus');
        },
        goto,
        replace,
        typed,
        onType: words => (typed = words),
      });
      body.replaceChildren(...nodes(content?.map(twirlDown)));
    });
    body.scrollTop = scrollTop;
  }

  const tabButton = ([id, label, drawIcon]: (typeof TABS)[number]): HTMLElement =>
    h(
      'button',
      {
        type: 'button',
        'aria-pressed': String(id === memory.tab),
        'data-fk': `tab:${id}`,
        onclick() {
          if (id === memory.tab) return;
          memory.tab = id;
          storePanelMemory(memory);
          body.scrollTop = 0;
          draw();
        },
      },
      drawIcon(),
      label,
    );

  const twirlDown = ({ id, title, summary, content }: TwirlDown): HTMLElement =>
    h(
      'details',
      {
        class: 'twirl',
        'data-twirl': id,
        open: memory.open[id] === true,
        ontoggle({ currentTarget }) {
          const { open } = currentTarget as HTMLDetailsElement;
          // The event also fires when an open twirl-down is rendered.
          if (open === (memory.open[id] === true)) return;
          memory.open[id] = open;
          storePanelMemory(memory);
        },
      },
      h(
        'summary',
        { 'data-fk': `twirl:${id}` },
        h(
          'span',
          { class: 'fold-words' },
          h('b', null, title),
          h('span', { class: 'muted small' }, facts(summary)),
        ),
      ),
      h('div', { class: 'stack' }, content),
    );

  draw();
  return Object.assign(panel, {
    redraw: draw,
    show(tab: PanelTabId, twirl?: string) {
      memory.tab = tab;
      if (twirl) memory.open[twirl] = true;
      storePanelMemory(memory);
      draw();
      return twirl ? panel.querySelector<HTMLElement>(`[data-twirl="${CSS.escape(twirl)}"]`) : null;
    },
  });
}
