/** The "Import equipment" sheet. Nothing is stored until its Add button is pressed. */
import { h } from '../../../core/base/element';
import { focusWhenDone } from '../../../core/ui/key-guard';
import { onUse } from '../../../core/ui/load';
import { toast } from '../../../core/ui/messages';
import { sheet } from '../../../core/ui/sheet';
import { showItems } from '../navigation';
import { applyGearImport } from './apply';
import { chooseStep } from './choose-step';
import './import.css';
import { preview } from './preview-step';
import { ImportReview } from './review';
import { roomForGear } from './room';
import { offerUndo } from './undo-bar';
import { outcomeSummary, shortenedText } from './wording';

const MOST_HIGHLIGHTED = 40;

/** Resolves to undefined after a failure, which it reports, and for a second tap while the first is loading. */
const loadEquipment = onUse('the Equipment page', () => import('../section'));

/** @param file A file that another app handed over. It is read at once, and the promise resolves when that ends. */
export async function openGearImport({ file }: { file?: File | null } = {}): Promise<void> {
  const host = h('div', { class: 'import' });
  /** The table in step 2. Null in step 1, and once the sheet has closed. */
  let current: ImportReview | null = null;

  const choose = chooseStep(host, table => {
    const review = (current = new ImportReview(table));
    preview(host, review, { add: () => add(review), back, cancel: close });
  });
  const { close } = sheet('Import equipment', host, {
    dismissOnBackdrop: false,
    onClose: () => {
      current = null;
      choose.abandon();
    },
  });

  function back(): void {
    current = null;
    choose.show();
  }

  async function add(review: ImportReview): Promise<'no-room' | undefined> {
    // The page that shows the result is loaded first, so that a failure leaves the sheet usable and the data unchanged.
    if (!(await loadEquipment()) || current !== review) return undefined;
    if (!roomForGear(review.plan)) return 'no-room';
    const outcome = applyGearImport(review.plan);
    close();
    await showItems([...outcome.added, ...outcome.updated].slice(0, MOST_HIGHLIGHTED), { drawn: true });
    const undo = offerUndo(outcome, shortenedText(review.table.name, 40));
    if (undo) focusWhenDone(undo);
    else toast(outcomeSummary(outcome));
    return undefined;
  }

  choose.show();
  if (file) await choose.readFile(file);
}
