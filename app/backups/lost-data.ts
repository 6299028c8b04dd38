/** Tells the user that the encrypted copy of their data couldn't be opened, and offers the ways to get it back. */
import { h } from '../core/base/element';
import { BROKEN_VAULT } from '../core/keys';
import { lsGet } from '../core/store/device';
import { button } from '../core/ui/components';
import { openSettingsSection } from '../core/ui/settings-section';
import { sheet, sheetFoot } from '../core/ui/sheet';

export function tellLostData(sentence: string): void {
  const restore = (): void => {
    close();
    void openSettingsSection('Storage, sync & backups');
  };
  const { close } = sheet(
    'Your data could not be opened',
    [
      h('p', null, sentence),
      lsGet(BROKEN_VAULT) !== null &&
        h(
          'p',
          null,
          'Nothing was thrown away: an encrypted copy that can’t be read stays on this device until its room is needed.',
        ),
      sheetFoot(
        button('Not now', () => close()),
        button('Storage and backups', restore, 'primary'),
      ),
    ],
    { dismissOnBackdrop: false },
  );
}
