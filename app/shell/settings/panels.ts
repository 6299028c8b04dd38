/** The panels that the folders of the app add to Settings. */
import { h, type Child } from '../../core/base/element';
import { dotted } from '../../core/base/text';
import type { SettingsPanel, SettingsTitle } from '../../core/ui/settings-section';

/** By folder, in the order of their names: this is also the order of the panels in one section. */
const found = import.meta.glob<SettingsPanel[]>('../../*/settings-panels.ts', {
  eager: true,
  import: 'panels',
});
const PANELS = Object.values(found).flat();

interface DrawnPanels {
  content: Child;
  destroy: () => void;
  state: () => string;
}

/** Everything that stands under a title, or nothing where no panel does. */
export function panelsOf(title: SettingsTitle): DrawnPanels | null {
  const drawn = PANELS.filter(panel => panel.title === title).flatMap(panel => {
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
    state: () => dotted(...drawn.map(({ panel }) => panel.state?.())),
  };
}
