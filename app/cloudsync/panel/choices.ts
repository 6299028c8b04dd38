/** The panel while nothing is linked: every way to keep a copy. */
import { h, type Child } from '../../core/base/element';
import { OUTSIDE_LINK } from '../../core/base/links';
import { onIos } from '../../core/platform';
import { cloud } from '../../core/store/cloud';
import { button, fold, keepFoldOpen } from '../../core/ui/components';
import { buttonRow } from '../../core/ui/control-rows';
import { toast } from '../../core/ui/messages';
import { createCloudFile, openCloudFile } from '../linking';
import type { SignIn, StorageProvider } from '../provider';
import { PROVIDERS } from '../providers';
import { note, option, savedInput, storageName } from './parts';
import { run } from './run';
import { FILE_ICON, SWITCH_ON } from './wording';

/** @param opened the titles of the open folds */
export function storageChoices(opened: Set<string>, render: () => void): Child {
  // The title doubles as the key in `opened`, so a fold stays open when the panel is rendered
  // again. Two folds with the same title would open and close together.
  const keptFold = (title: string, subtitle: string, ...body: Child[]): HTMLElement =>
    keepFoldOpen(fold(title, '', subtitle, body), opened, title);

  // A provider with a sign-in gets a card with a Connect button. One without it supplies its own
  // form, which receives `render` to redraw the panel. A provider with neither adds nothing.
  const offer = (provider: StorageProvider): Child =>
    provider.signIn ? serviceCard(provider, provider.signIn) : provider.settings?.connect(render);

  // The providers are split by `folded`: those without it stand in the first card, the others
  // inside the fold. Each provider therefore appears exactly once, in the order of `PROVIDERS`.
  return [
    cloud.notice && h('p', { class: 'warn' }, cloud.notice),
    h(
      'p',
      null,
      'Sign in to your own cloud storage and Zarn keeps a copy of everything there. Your phone and computer then share the same information, and a backup is made every day.',
    ),
    note('Zarn only uses a space of its own. It cannot see, change or share any of your other files.'),
    h('div', { class: 'card storage-options' }, PROVIDERS.filter(({ folded }) => !folded).map(offer)),
    note('Use the same one on every device. Nothing is shared with anyone else.'),
    keptFold(
      'More ways to keep a copy',
      'Dropbox, OneDrive, Nextcloud, a synced folder or backup files',
      h(
        'div',
        { class: 'storage-options' },
        PROVIDERS.filter(({ folded }) => folded).map(offer),
        syncedFolder(),
        option(
          '💾',
          'No cloud at all',
          note(
            'Keep everything on this device and save a backup file now and then under Backups, just below.',
          ),
        ),
        keptFold(
          'For developers: use your own app',
          'Only if you run your own copy of Zarn',
          developerKeys(render),
        ),
      ),
    ),
  ];
}

/**
 * The card is shown even when the sign-in isn't available. It is then dimmed, its button is
 * disabled, and the note explains why.
 */
function serviceCard(
  { name, icon, folded }: StorageProvider,
  { line, isAvailable, connect }: SignIn,
): HTMLElement {
  // Asked anew at each render, so a key saved under the developer fold can enable the button
  // without a restart.
  const available = isAvailable();
  // A folded provider already stands under More ways, so the hint to look there is left out.
  // OneDrive, for example, gets only the first sentence and the link.
  const notReady = [
    `Not ready yet: sign-in for ${name} is still being set up for Zarn. `,
    !folded && 'Until then, see More ways below. ',
    h('a', { href: SWITCH_ON, ...OUTSIDE_LINK }, 'For the Zarn publisher: how to switch it on'),
  ];
  return h(
    'div',
    { class: `storage-option storage-service${available ? '' : ' dimmed'}` },
    storageName(icon, name),
    note(available ? line : notReady),
    button('Connect', () => run(connect), '', { 'aria-label': `Connect ${name}`, disabled: !available }),
  );
}

function syncedFolder(): HTMLElement {
  // Used only if `cloud.supported` is false. On iPhone and iPad another browser wouldn't help, so
  // the text points to other storages instead of naming browsers.
  const unsupported = onIos()
    ? 'Not on iPhone or iPad: they cannot give an app a file to keep writing to. Use Google Drive or iCloud above.'
    : 'Needs Chrome, Edge or the Zarn desktop app on a computer.';
  // Both buttons go through `run`, like Connect above. Creating and opening are separate because a
  // second computer has to open the file that the first one made.
  return option(
    FILE_ICON,
    'A file in a synced folder (computers)',
    cloud.supported
      ? [
          note(
            'Save the database file inside a folder that iCloud Drive, OneDrive, Google Drive, Dropbox, Box or another sync app already copies, and that app carries it between your computers.',
          ),
          buttonRow(
            button('Create database file…', () => run(createCloudFile)),
            button('Open existing file…', () => run(openCloudFile)),
          ),
        ]
      : note(unsupported),
  );
}

function developerKeys(render: () => void): Child {
  // Taken from the page's own address, so the instructions fit wherever the app is hosted. The
  // query and the fragment are left out: on `/zarn/?code=1#x` the path is just `/zarn/`.
  const { origin, pathname } = location;
  // Stores nothing itself: each input is given its own `setId`. The render makes the cards check
  // again whether their sign-in is available.
  const apply = (): void => {
    render();
    toast('Saved');
  };
  // Providers without a sign-in or without an `ownApp` give undefined here and get no input. The
  // two addresses differ because Google is given the origin alone, while the others need the path
  // too.
  return [
    note(
      'Only needed if you host Zarn yourself or want sign-ins to go through an app you registered. A key here replaces the built-in one on this device; leave it empty to use the built-in one.',
    ),
    PROVIDERS.map(({ signIn }) => signIn?.ownApp).map(
      app => app && savedInput(app.label, app.id(), app.setId),
    ),
    note(
      `Register these sign-in addresses with your app: ${origin}${pathname} (Dropbox and Microsoft redirect URI, as a single-page application at Microsoft) and ${origin} (authorised JavaScript origin at Google).`,
    ),
    h('div', null, button('Use these keys', apply)),
  ];
}
