/** The list of tutorials. */
import { h } from '../../core/base/element';
import { button } from '../../core/ui/components';
import { blockCard } from '../../core/ui/block';
import { sheet } from '../../core/ui/sheet';
import { moneyGuide } from '../../paperwork/slots';
import { guide } from '../../tcnotes/slots';
import { startTour } from '../tour/start';
import { TUTORIALS } from './catalogue';
import { openTutorial } from './open';
import { overForm } from './over-form';
import { reach } from './reach';
import type { TutorialKey } from './tutorial';

export function openChooser(): void {
  // `Object.keys` is typed as plain strings, hence the cast. Of the entries, `tcsync` drops out
  // through `sheet` and `setup` through `hidden`; the set-up has its own button at the end.
  const keys = (Object.keys(TUTORIALS) as TutorialKey[]).filter(key => {
    const { sheet: ofSheet, hidden } = TUTORIALS[key];
    return !ofSheet && !hidden;
  });
  // Opens the tutorial only once `reach` has resolved to something truthy; otherwise nothing
  // starts.
  const start = async (key: TutorialKey): Promise<void> => {
    if (await reach(key)) openTutorial(key);
  };
  // Closes the list before the guide opens. `chooser` is assigned further down, which works
  // because the inner function first reads it on a press.
  const read = (open: () => void) => (): void => {
    chooser.close();
    open();
  };
  // `startTour` gets no index here, so it begins at the remembered card if there is one, and
  // otherwise at the first.
  const chooser = sheet('Tutorials', [
    h(
      'p',
      { class: 'muted' },
      'A short walkthrough of any page. Each one highlights the boxes on that page with a line about what they do.',
    ),
    blockCard(
      keys.map(key =>
        button(TUTORIALS[key].name, () => overForm(chooser, 'This walkthrough', () => start(key)), 'ghost'),
      ),
    ),
    blockCard(
      guide.entries().map(open => button('📖 Timecode guide', read(open), 'ghost')),
      moneyGuide.entries().map(open => button('📖 Quotes & invoices guide', read(open), 'ghost')),
      button(
        '🧭 The set-up walkthrough again',
        () => overForm(chooser, 'The set-up walkthrough', () => startTour()),
        'ghost',
      ),
    ),
  ]);
}
