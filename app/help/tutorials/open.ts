/** Runs the tutorials. */
import type { Child } from '../../core/base/element';
import { button } from '../../core/ui/components';
import { onUse } from '../../core/ui/load';
import { toast } from '../../core/ui/messages';
import { moneyGuide } from '../../paperwork/slots';
import { guide } from '../../tcnotes/slots';
import { runTour } from '../tour/run';
import type { TourStep } from '../tour/step';
import { TUTORIALS } from './catalogue';
import { currentContext } from './context';
import { topSheet } from './hooks';
import type { TutorialKey } from './tutorial';

// The list and the guides start tutorials themselves, so they can't be imported here.
const chooser = onUse('the tutorials', () => import('./chooser'));
const openChooser = async (): Promise<void> => (await chooser())?.openChooser();

function stepsFor(key: TutorialKey): readonly TourStep[] {
  const tutorial = TUTORIALS[key];
  return 'dynamic' in tutorial ? tutorial.dynamic() : tutorial.steps;
}

/** Runs a tutorial. By default, the one for what is on screen. */
export function openTutorial(key: TutorialKey = currentContext()): void {
  if (!Object.hasOwn(TUTORIALS, key)) return;
  const { sheet, root } = TUTORIALS[key];
  // The tutorial of a page would point at what lies under the sheet.
  if (!sheet && topSheet()) return void openChooser();
  const steps = stepsFor(key);
  if (!steps.length) return toast('Nothing to show here yet');
  runTour(steps, {
    root: root ?? (sheet && topSheet),
    footer: (index, stop) => index === 0 && !sheet && waysOn(key, stop),
  });
}

/** The buttons that lead from a tutorial's first card to the other tutorials and to the guide. */
function waysOn(key: TutorialKey, stop: () => void): Child {
  const leave = (words: string, open: () => unknown): HTMLElement =>
    button(
      words,
      () => {
        stop();
        return open();
      },
      'ghost',
    );
  const guides = key.startsWith('tc') ? guide : key.startsWith('money') ? moneyGuide : null;
  return [leave('Other pages…', openChooser), guides?.entries().map(open => leave('📖 Guide', open))];
}
