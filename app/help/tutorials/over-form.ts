/** Closes the open sheets before a walkthrough that needs the page, and asks first if one of them holds work. */
import { h } from '../../core/base/element';
import { button } from '../../core/ui/components';
import { sheet as openSheet, sheetFoot, type Sheet } from '../../core/ui/sheet';
import { closeSheets } from './hooks';

const TYPED = `form, textarea, input:not(${['hidden', 'checkbox', 'radio', 'range', 'file']
  .map(type => `[type=${type}]`)
  .join(', ')})`;

const isTyped = (back: HTMLElement): boolean => !!back.querySelector(TYPED);

/** The link of a shared link's preview is gone once it is shown, so closing the preview would lose it. */
const holdsWork = (back: HTMLElement): boolean =>
  back.dataset.keeps !== undefined || isTyped(back) || !!back.querySelector('.link-preview');

/**
 * @param from the sheet in which the user chose this
 * @param what what is about to start, as the question names it: "This walkthrough"
 */
export function overForm(from: Sheet, what: string, start: () => unknown): void {
  const others = [...document.querySelectorAll<HTMLElement>('.sheet-back')].filter(
    back => !back.contains(from.el),
  );
  const work = others.findLast(holdsWork);
  const carryOn = async (): Promise<void> => {
    from.close();
    await closeSheets();
    await start();
  };
  if (work) askFirst(from, what, work, carryOn);
  else void carryOn();
}

function askFirst(from: Sheet, what: string, work: HTMLElement, carryOn: () => Promise<void>): void {
  const typed = isTyped(work);
  const name = `“${work.querySelector('h2')?.textContent || 'the form'}”`;
  const lost = typed
    ? 'anything typed in it that is not saved would be lost'
    : 'what was entered or chosen in it would be lost';
  const question = openSheet(typed ? 'A form is still open' : `${name} is still open`, [
    h('p', null, `${what} closes ${name}, and ${lost}.`),
    sheetFoot(
      button('Close it and carry on', () => {
        question.close();
        return carryOn();
      }),
      button(
        typed ? 'Back to the form' : 'Back to it',
        () => {
          question.close();
          from.close();
          focusIn(work);
        },
        'primary',
      ),
    ),
  ]);
}

/** Focuses the first box of a sheet, or else its first button. */
function focusIn(back: HTMLElement): void {
  const first = (selector: string): HTMLElement | undefined =>
    [...back.querySelectorAll<HTMLElement>(selector)].find(
      control => !control.matches(':disabled, [type=file]') && control.getClientRects().length,
    );
  const box = first('.sheet-body :is(input, textarea, select)');
  (box ?? first('.sheet-body button') ?? first('button'))?.focus();
}
