/** The timecode guide, and the quotes and invoices guide. */
import { button } from '../../core/ui/components';
import { onUse } from '../../core/ui/load';
import type { Sheet } from '../../core/ui/sheet';
import { openTutorial } from '../tutorials/open';
import { overForm } from '../tutorials/over-form';
import { toPracticeJob } from '../tutorials/practice-job';
import { reach } from '../tutorials/reach';
import type { TutorialKey } from '../tutorials/tutorial';
import { openGuide } from './guide';
import { MONEY_GUIDE } from './money-guide';
import { GUIDE } from './timecode-guide';

/**
 * The import() sits inside a function, so loading this module doesn't load the notes. The caller
 * below allows for a result of undefined.
 */
const timecodeNotes = onUse('the timecode notes', () => import('../../tcnotes/open'));

export function openTcGuide(): void {
  // The buttons are created while the argument of openGuide is still being evaluated, before
  // `guide` has a value. They may therefore read it only inside a callback that runs on a tap.
  // Passing `guide` itself to courseButton would throw a ReferenceError.
  const guide = openGuide({
    title: 'Timecode guide',
    intro: 'Everything about timecode notes in one read, in the order of a shoot day. Five minutes.',
    sections: GUIDE,
    waysOn: [
      courseButton('tccourse', () => guide),
      button('🧪 Open the practice log', async () => {
        // Closes the guide before waiting for the import, so it doesn't linger during a slow load.
        // If the notes don't arrive, nothing opens in its place.
        guide.close();
        await (await timecodeNotes())?.openPracticeLog();
      }),
    ],
  });
}

export function openMoneyGuide(): void {
  // Unlike the practice log button above, the practice job button leaves the open guide to
  // overForm, together with the action to run.
  const guide = openGuide({
    title: 'Quotes & invoices guide',
    intro:
      'Quotes and invoices in one read, in the order of a job: from setting your rates to the accountant’s spreadsheet. Five minutes.',
    sections: MONEY_GUIDE,
    waysOn: [
      courseButton('moneycourse', () => guide),
      button('📐 Open the practice job', () =>
        overForm(guide, 'Opening the practice job', () => toPracticeJob()),
      ),
    ],
  });
}

/**
 * Takes a function rather than the sheet, because the sheet doesn't exist yet when the button is
 * made. It is called on the tap.
 */
const courseButton = (course: TutorialKey, guide: () => Sheet): HTMLElement =>
  button(
    '🎓 Walk me through it',
    () =>
      overForm(guide(), 'This walkthrough', async () => {
        // The walkthrough opens only if `reach` resolves to a truthy value, so it must be awaited
        // first.
        if (await reach(course)) openTutorial(course);
      }),
    'primary',
  );
