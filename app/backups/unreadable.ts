/** Told once when the stored database could not be read: it was put aside, and can be taken out as a file. */
import { h } from '../core/base/element';
import { DAMAGED } from '../core/keys';
import { lsGet } from '../core/store/device';
import { button } from '../core/ui/blocks';
import { saveOrShare } from '../core/ui/save-or-share';
import { sheet } from '../core/ui/sheet';

export function tellUnreadable(): void {
  const text = lsGet(DAMAGED) ?? '';
  const save = (): Promise<boolean> => saveOrShare(text, 'zarn-damaged-copy.json', 'application/json');
  sheet(
    'Your data could not be read',
    [
      h(
        'p',
        null,
        'What Zarn had stored on this device is damaged, so it starts empty. Nothing was thrown away: the damaged copy was put aside on this device. Save it as a file before you go on, and keep it safe.',
      ),
      h('p', null, 'If you have a backup file, restoring it brings your work back.'),
      button('Save the damaged copy', save, 'primary'),
    ],
    { dismissOnBackdrop: false },
  );
}
