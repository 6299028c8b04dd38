/*
 * Builds the form that connects a WebDAV server, with wording for either Nextcloud or another
 * server. Each keystroke goes straight to the stored settings, so submitting passes no values
 * along. Picking the other kind of server stores the choice and asks the panel to render again.
 */
import { h } from '../../core/base/element';
import { tabs } from '../../core/ui/blocks';
import { equalSegments } from '../../core/ui/control-rows';
import { busy } from '../../core/ui/messages';
import { oneAtATime } from '../../core/ui/load';
import { connectWebdav } from '../linking';
import { settings, type WebdavSettings } from '../registrations';
import { note, option, savedInput } from './parts';
import { run } from './run';
import { ICON } from './wording';

/**
 * The ids are stored. `settings.webdav()` drops any other kind, and the form then falls back to
 * 'webdav'.
 */
const KINDS = [
  ['nextcloud', 'Nextcloud / ownCloud'],
  ['webdav', 'Other WebDAV'],
] as const;

/**
 * Reads the stored settings afresh at each change, because `setWebdav` replaces the whole object.
 * Saving only { user: 'dana' } would lose the address.
 */
const save = (change: WebdavSettings): void => settings.setWebdav({ ...settings.webdav(), ...change });

// A wrong address can take long to fail, and some servers lock an account after repeated wrong passwords.
const connect = oneAtATime(() => run(() => busy('Connecting…', connectWebdav())));

export function webdavForm(render: () => void): HTMLElement {
  const { kind = 'webdav', url, user, pass } = settings.webdav();
  const nextcloud = kind === 'nextcloud';
  // Saves before rendering, since the new form takes its kind from the settings.
  const pickKind = (picked: typeof kind): void => {
    save({ kind: picked });
    render();
  };
  // Handles both Enter and the button. Without `preventDefault`, the browser would submit the form
  // itself and reload the page.
  const onsubmit = (event: Event): void => {
    event.preventDefault();
    void connect();
  };

  // The address and username are trimmed when stored, but the password is kept as typed, since a
  // space can be part of it.
  return option(
    ICON.webdav,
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
      savedInput('App password', pass, typed => save({ pass: typed }), {
        type: 'password',
        autocomplete: 'current-password',
      }),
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
