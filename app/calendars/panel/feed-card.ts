/** The card for the calendar feed file in the linked storage. */
import type { StorageAdapter } from '../../cloudsync/adapter';
import { createFeedFile, feedLink, setFeed } from '../../cloudsync/feed';
import { linkedAdapter } from '../../cloudsync/linked';
import { note } from '../../cloudsync/panel/parts';
import { h, type Child } from '../../core/base/element';
import { withoutFullStop } from '../../core/base/text';
import { GOOGLE_DRIVE_WEB } from '../../core/settings';
import { cloud } from '../../core/store/cloud';
import { db } from '../../core/store/database';
import { button, keepFoldOpen } from '../../core/ui/components';
import { copyText } from '../../core/ui/copy-text';
import { oneAtATime } from '../../core/ui/load';
import { marksInText } from '../../core/ui/marks';
import { busy, toast } from '../../core/ui/messages';
import { settingsLink } from '../../core/ui/place-link';
import { runOrToast, card } from './card';

const SETUP = [
  'Google Calendar (web): Other calendars → + → From URL → paste the link.',
  'Apple Calendar: File → New Calendar Subscription.',
  'iPhone: Settings → Calendar → Accounts → Add Account → Other → Add Subscribed Calendar.',
  'Outlook: Add calendar → Subscribe from web.',
  'Refresh is up to the calendar: Apple lets you choose (5 min–weekly), Outlook about every 3 hours, Google up to a day.',
];

/** Which `<details>` are open. Settings rebuilds the panel on every store event, so this is kept outside it. */
const openFolds = new Set<string>();

/** The feed's buttons replace one another. They share a focus key, so that focus moves to the replacement. */
const NEXT_STEP = { 'data-fk': 'feed-link' };

/**
 * The adapter is looked up at every render, so the card follows a change of linked storage.
 */
export const feedCard = (): HTMLElement =>
  card(
    'Live feed (any calendar app)',
    note(
      'Zarn keeps a zarn-bookings.ics file in your linked cloud storage up to date. Subscribe to its link once and your calendar follows every change by itself. One-way, from Zarn to the calendar.',
    ),
    feedControls(linkedAdapter()),
  );

/**
 * The cases run from least to most capable: no storage, storage that cannot hold the extra file,
 * then storage that can. Only the last one gets the switch.
 */
function feedControls(adapter: StorageAdapter | null): Child {
  if (!adapter)
    return hint(
      ...marksInText('Link a cloud storage first (the menu ☰ at the top, then '),
      settingsLink('Storage, sync & backups', 'Storage, sync & backups'),
      ').',
    );
  if (!adapter.writeAux)
    return hint(
      `${adapter.label} keeps Zarn’s copy private, so it can’t give your calendar a link to follow. Use Two-way sync below, or Export once.`,
    );
  // While the feed is off, only the switch shows. `feedReady` is compared with `false` exactly, so
  // an adapter that leaves it undefined counts as ready. A write error is held back while
  // permission is missing, because the request already explains why the feed is behind.
  return [
    feedSwitch(adapter),
    db.calSync.feed && [
      adapter.feedReady === false ? permissionRequest(adapter) : feedAddress(adapter),
      cloud.feedError &&
        adapter.feedReady !== false && [
          h('p', { class: 'warn' }, cloud.feedError),
          note('Your calendar may be behind. Zarn writes the feed again at the next change.'),
        ],
      keepFoldOpen(
        h(
          'details',
          { class: 'twirl' },
          h('summary', null, 'Setup'),
          h(
            'div',
            { class: 'list' },
            SETUP.map(step => note(`${step} `)),
          ),
        ),
        openFolds,
        'setup',
      ),
    ],
  ];
}

function feedSwitch({ label }: StorageAdapter): HTMLElement {
  const box = h('input', {
    type: 'checkbox',
    checked: db.calSync.feed,
    async onchange() {
      // Read before the wait, so that the failure message names the change that was asked for even
      // if the box has changed since.
      const on = box.checked;
      // `runOrToast` catches the failure, so the reset below runs either way. The message loses
      // its own full stop because the template adds one.
      await runOrToast(
        () => setFeed(on),
        message => `The feed was not switched ${on ? 'on' : 'off'}: ${withoutFullStop(message)}.`,
      );
      // A failure doesn't re-render this card, so the checkbox has to be reset here.
      box.checked = db.calSync.feed;
    },
  });
  return h('label', { class: 'check' }, box, h('span', null, `Publish the feed to ${label}`));
}

/**
 * Shown when the stored setting says the feed is on but this device's adapter is not ready to
 * write it.
 */
function permissionRequest({ label }: StorageAdapter): Child {
  // The feed is already on, yet `setFeed(true)` runs again to set it up on this device. The
  // success toast is chained inside the action, so a failure shows only the other message.
  const allow = (): Promise<void> =>
    runOrToast(
      () => setFeed(true).then(() => toast('This device now updates the feed')),
      message => `The feed was not switched on here: ${withoutFullStop(message)}.`,
    );
  return [
    h(
      'p',
      { class: 'warn mild' },
      `The feed was switched on from another device. This one has not been allowed to update the feed file on ${label} yet, so bookings made here do not reach it.`,
    ),
    h('div', null, button('Let this device update the feed', allow, 'primary', NEXT_STEP)),
  ];
}

/**
 * Works through three kinds of storage: a file that the user picked, a folder whose file the user
 * must share by hand, and a service that can make the link itself. The file case comes first,
 * whatever its adapter says about `shareLink`.
 */
function feedAddress({ id, label, shareLink }: StorageAdapter): Child {
  // Without a file name there is nothing to share yet, so the user is first asked to choose a
  // place. This button carries no focus key, since the hint that follows has no button to take the
  // focus.
  if (id === 'file')
    return cloud.auxName
      ? hint(
          `Feed file: ${cloud.auxName}. Share that file from your Dropbox / Drive / OneDrive app and use the link’s direct-download form (Dropbox: dl=1, OneDrive: ?download=1, Google Drive: ${new URL(GOOGLE_DRIVE_WEB).host}/uc?export=download&id=…).`,
        )
      : h(
          'div',
          null,
          button('Choose where to save zarn-bookings.ics…', () => runOrToast(createFeedFile)),
        );
  if (!shareLink)
    return hint(
      `Zarn keeps zarn-bookings.ics up to date in its folder on ${label}. Share that file from your server (Nextcloud: Share → Share link) and subscribe to that link.`,
    );
  // Held in a constant so that the copy button copies the very address shown, even if `cloud`
  // changes before the tap.
  const { feedUrl } = cloud;
  if (!feedUrl) return h('div', null, button('Get the subscription link', getLink, '', NEXT_STEP));
  const copy = (): Promise<boolean> => copyText(feedUrl, 'Link copied', 'Select the link and copy it');
  // The address is also shown as text, because the fallback message asks the user to select it by
  // hand.
  return [
    h('p', { class: 'feed-url small' }, feedUrl),
    h('div', null, button('Copy subscription link', copy, '', NEXT_STEP)),
  ];
}

/**
 * Wrapped once, outside `feedAddress`, so every rebuilt button calls the same guarded function. A
 * wrapper made during rendering would be a new one after each store event.
 */
const getLink = oneAtATime(() => runOrToast(() => busy('Getting the link…', feedLink())));

/**
 * Takes several children, so that a sentence can have a link in the middle, as the one about
 * linking a storage does.
 */
const hint = (...text: Child[]): HTMLElement => h('p', { class: 'small' }, text);
