/** Installation instructions for browsers that have no install prompt. */
import { h } from '../core/base/element';
import { inWebKit } from '../core/platform';
import { deletesUnvisited } from '../core/store/keep';
import { sheet } from '../core/ui/sheet';

/**
 * Pairs of title and text, each rendered as one item of a numbered list, so their order is the
 * order of the steps.
 */
const IOS_STEPS = [
  [
    'Tap the Share button',
    'In Safari: the square with an arrow, at the bottom of the screen (at the top on an iPad). In Chrome, Edge or Firefox: Share, beside the address or in the browser’s menu.',
  ],
  [
    'Choose “Add to Home Screen”',
    'Then tap Add. Zarn opens full-screen like any other app, and works offline once set up.',
  ],
];

/**
 * Shown where ios is false and inWebKit() is true.
 */
const MAC_SAFARI_STEPS = [
  [
    'Choose File → “Add to Dock”',
    'In the menu bar at the top of the screen, on macOS 14 or later. Zarn opens in a window of its own.',
  ],
];

/**
 * The first two are alternatives by browser, not steps to take in turn, and the last is about
 * sharing data between them.
 */
const OTHER_STEPS = [
  [
    'Chrome, Edge or Samsung Internet',
    'On Android: menu ⋮ → “Install app” or “Add to Home screen”. On a computer: the install icon at the right of the address bar, or menu → “Install Zarn”.',
  ],
  [
    'Firefox',
    'On Android: menu ⋮ → “Add app to Home screen”. On a computer, keep using Zarn in a tab, or bookmark the page.',
  ],
  [
    'Same data everywhere',
    'Link a cloud storage under Storage, sync & backups, in the menu ☰, and the installed app, your phone and your browser all share one database.',
  ],
];

// Safari's installed apps don't share storage with the browser.
const ownCopy = (app: string): string =>
  `${app} keeps its own copy, apart from the browser’s: to bring across what you entered here, link the same cloud storage in both, or export a backup here and import it there.`;

/**
 * The place completes the last sentence: 'in the Dock' gives “Zarn in the Dock is spared.”
 */
const deletion = (place: string): string =>
  `Safari deletes everything that a website has stored once you have used Safari for seven days without opening that website. That includes your bookings and invoices. Zarn ${place} is spared.`;

/**
 * The ios flag comes from the caller and is checked before onMac for both the copy note and the
 * steps. Whatever is neither gets OTHER_STEPS and the note that both ways share their data.
 */
export function openInstallHelp(ios: boolean): void {
  const onMac = !ios && inWebKit();
  // The deletion notice and the camera note are false where they don't apply, and sheet is given
  // that false in their place. The deletion notice knows just two places, so it relies on
  // deletesUnvisited() being true only on iOS or a Mac.
  sheet('Install Zarn', [
    h(
      'p',
      null,
      'Zarn runs in the browser as it is. Installing it adds an icon to your home screen or desktop, opens it full-screen and keeps it available offline. ',
      ios
        ? ownCopy('On an iPhone or iPad the Home Screen app')
        : onMac
          ? ownCopy('The app in the Dock')
          : 'Both ways use the same address and the same data.',
    ),
    deletesUnvisited() && h('p', null, deletion(ios ? 'on the Home Screen' : 'in the Dock')),
    h(
      'ol',
      { class: 'install-steps' },
      (ios ? IOS_STEPS : onMac ? MAC_SAFARI_STEPS : OTHER_STEPS).map(([title, line]) =>
        h('li', null, h('b', null, title), h('p', null, line)),
      ),
    ),
    ios &&
      h('p', null, 'The camera, microphone and location work in the installed app on iOS 16.4 or later.'),
  ]);
}
