/** The panels that the folders of the app add to Settings. */
import { h, type Child } from '../../core/base/element';
import { joinWithDots } from '../../core/base/text';
import { settingsPanels, type SettingsTitle } from '../../core/ui/settings-section';

interface DrawnPanels {
  content: Child;
  destroy: () => void;
  state: () => string;
}

/** Renders the panels with this title, or returns null if there are none. `settingsPanels` must be loaded. */
export function drawPanels(title: SettingsTitle): DrawnPanels | null {
  const drawn = settingsPanels
    .entries()
    .flat()
    .filter(panel => panel.title === title)
    .flatMap(panel => {
      const made = panel.draw();
      if (!made) return [];
      return { panel, ...(made instanceof HTMLElement ? { el: made, destroy: undefined } : made) };
    });
  if (!drawn.length) return null;
  return {
    content: drawn.map(({ panel, el }) => [panel.heading && h('h3', { class: 'ss-sub' }, panel.heading), el]),
    destroy: () => {
      for (const { destroy } of drawn) destroy?.();
    },
    state: () => joinWithDots(...drawn.map(({ panel }) => panel.state?.())),
  };
}
