/** The panel's forms for connecting a WebDAV server, and for entering a changed password. */
import { h } from '../../core/base/element';
import { tabs } from '../../core/ui/components';
import { equalSegments } from '../../core/ui/control-rows';
import { busy } from '../../core/ui/messages';
import { oneAtATime } from '../../core/ui/load';
import { linkOrUndo, applyNewSettings } from '../linking';
import { note, option, savedInput } from '../panel/parts';
import { run } from '../panel/run';
import { settings, type WebdavSettings } from '../registrations';
import { webdavAdapter } from './adapter';

export const WEBDAV_ICON = '🌐';

const KINDS = [
  ['nextcloud', 'Nextcloud / ownCloud'],
  ['webdav', 'Other WebDAV'],
] as const;

const PASSWORD = { type: 'password', autocomplete: 'current-password' } as const;

const save = (change: WebdavSettings): void => settings.setWebdav({ ...settings.webdav(), ...change });

export async function connectWebdav(): Promise<void> {
  const adapter = webdavAdapter();
  if (!(await adapter.ready(false)))
    throw new Error('Enter the server address, your username and the app password first');
  await adapter.ensureFolder?.();
  await linkOrUndo(adapter);
}

// A wrong address can take long to fail, and some servers lock an account after repeated wrong passwords.
const connect = oneAtATime(() => run(() => busy('Connecting…', connectWebdav())));

/** @param render re-renders the panel */
export function webdavForm(render: () => void): HTMLElement {
  const { kind = 'webdav', url, user, pass } = settings.webdav();
  const nextcloud = kind === 'nextcloud';
  const pickKind = (picked: typeof kind): void => {
    save({ kind: picked });
    render();
  };
  const onsubmit = (event: Event): void => {
    event.preventDefault();
    void connect();
  };

  return option(
    WEBDAV_ICON,
    'Nextcloud, ownCloud or another WebDAV server',
    equalSegments(tabs('Kind of server', KINDS, kind, pickKind)),
    h(
      'form',
      { class: 'stack', onsubmit },
      savedInput(
        nextcloud ? 'Your Nextcloud address' : 'Folder address',
        url,
        typed => save({ url: typed.trim() }),
        // With type="url", an address without "https://" would be marked as invalid.
        { inputMode: 'url', placeholder: nextcloud ? 'cloud.example.com' : 'https://example.com/dav/Zarn/' },
      ),
      savedInput('Username', user, typed => save({ user: typed.trim() }), { autocomplete: 'username' }),
      savedInput('App password', pass, typed => save({ pass: typed }), PASSWORD),
      note(
        nextcloud
          ? 'Make an app password in Nextcloud under Settings → Security → Devices & sessions, so your main password never leaves Nextcloud. Zarn makes a folder called Zarn in your files.'
          : 'Use an app password, not your main one. Zarn makes the folder if it is not there yet.',
      ),
      h('div', null, h('button', { type: 'submit', class: 'btn', 'data-fk': 'connect:webdav' }, 'Connect')),
    ),
    note(
      `The server has to allow Zarn to reach it from ${location.origin}. If it does not, Zarn says so; the person who runs the server can allow it.`,
    ),
  );
}

/** What has been typed so far. It outlives a re-render, which a sync in the background can cause at any time. */
let newPassword = '';

/** Everything else about the server is still stored, so one input is enough. */
export function newPasswordForm(): HTMLElement {
  const onsubmit = (event: Event): void => {
    event.preventDefault();
    void tryPassword();
  };
  return h(
    'form',
    { class: 'stack', onsubmit },
    savedInput('New app password', newPassword, typed => void (newPassword = typed), PASSWORD),
    h('div', null, h('button', { type: 'submit', class: 'btn primary' }, 'Save and sync')),
  );
}

const tryPassword = oneAtATime(() =>
  run(async () => {
    if (!newPassword) throw new Error('Enter the new app password first');
    save({ pass: newPassword });
    newPassword = '';
    dispatchEvent(new Event('zarn-secrets'));
    await busy('Connecting…', applyNewSettings(webdavAdapter()));
  }, 'Password saved. Up to date.'),
);
