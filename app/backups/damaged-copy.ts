/** Lets the user save or delete a stored database that could not be read. */
import { h } from '../core/base/element';
import { damagedCopy, dropDamaged, markDamagedSaved } from '../core/store/damaged';
import { retryUnsaved, touch } from '../core/store/database';
import { button } from '../core/ui/components';
import { buttonRow } from '../core/ui/control-rows';
import { ask, toast } from '../core/ui/messages';
import { saveOrShare } from '../core/ui/save-or-share';
import { sheet, sheetFoot } from '../core/ui/sheet';

const SAVE = 'Save the damaged copy';

export async function saveDamaged(): Promise<void> {
  const text = damagedCopy();
  if (!text || !(await saveOrShare(text, 'zarn-damaged-copy.json', 'application/json'))) return;
  markDamagedSaved();
  reuseSpace();
}

/** Shown at the start that found the damage. */
export function tellUnreadable(): void {
  sheet(
    'Your data could not be read',
    [
      h(
        'p',
        null,
        'What Zarn had stored on this device is damaged, so it starts empty. Nothing was thrown away: the damaged copy was put aside on this device. Save it as a file before you go on, and keep it safe.',
      ),
      h('p', null, 'If you have a backup file, restoring it brings your work back.'),
      sheetFoot(button(SAVE, saveDamaged, 'primary')),
    ],
    { dismissOnBackdrop: false },
  );
}

/** The notice in the backup panel. The panel hides it while there is no damaged copy. */
export const damagedNotice = (): HTMLElement =>
  h(
    'div',
    { class: 'card stack' },
    h(
      'p',
      null,
      'A damaged copy of your earlier data is kept on this device, and takes up storage. Zarn can’t read it, but it may be possible to repair it.',
    ),
    buttonRow(button(SAVE, saveDamaged), button('Delete the damaged copy', deleteDamaged, 'danger')),
  );

async function deleteDamaged(): Promise<void> {
  if (!(await ask('Delete the damaged copy permanently?'))) return;
  dropDamaged();
  toast('Damaged copy deleted');
  reuseSpace();
}

function reuseSpace(): void {
  retryUnsaved();
  touch();
}
