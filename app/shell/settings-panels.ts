/*
 * Builds the panels that the shell itself contributes to Settings. `plugFolders` registers them
 * through a dynamic import, so this code stays out of the first screen. `drawPanels` then picks
 * entries by title, calls `draw` for the content and `state` for the short summary.
 */
import { h } from '../core/base/element';
import { fmtLong } from '../core/base/dates';
import { button } from '../core/ui/components';
import { buttonRow } from '../core/ui/control-rows';
import { facts } from '../core/ui/facts';
import { onUse } from '../core/ui/load';
import { themeSummary } from '../core/ui/prefs';
import type { SettingsPanel } from '../core/ui/settings-section';
import { BUILT, VERSION } from '../core/version';
import { startTour } from '../help/tour/start';
import { install, installState } from './install';
import { displayPanel } from './settings/display-panel';
import { profilePanel, profileState } from './settings/profile';
import { versionLine } from './version-line';

/**
 * The release notes load when the button is pressed. If the load yields nothing, the optional call
 * in `about` does nothing.
 */
const news = onUse('the notes', () => import('../help/whats-new/sheet'));

const legalPage = (words: string, href: string): HTMLElement =>
  h('a', { class: 'btn', href, target: '_blank', rel: 'noopener' }, words);

/**
 * Without a build date, `BUILT &&` leaves out the whole release line, including its line break.
 */
const about = (): HTMLElement =>
  h(
    'div',
    { class: 'stack' },
    h(
      'p',
      null,
      facts(versionLine()),
      BUILT && [
        h('br'),
        h('span', { class: 'muted' }, 'Released on ', h('span', { class: 'fact' }, fmtLong(BUILT))),
      ],
    ),
    buttonRow(
      button('🧭 Take the tour', () => startTour()),
      button('✨ What’s new', async () => (await news())?.openReleaseNotes()),
    ),
    buttonRow(legalPage('Terms of service', 'terms.html'), legalPage('Privacy policy', 'privacy.html')),
  );

/**
 * Returning null makes `drawPanels` drop the entry, and its state text with it, so "Running in the
 * browser" isn't shown in an installed app.
 */
const installation = (): HTMLElement | null =>
  installState().standalone
    ? null
    : h(
        'div',
        { class: 'stack' },
        h('p', { class: 'muted' }, 'An icon on your home screen or desktop, and the whole screen for Zarn.'),
        h('div', null, button('Install Zarn…', install)),
      );

export const panels: SettingsPanel[] = [
  { title: 'Display & accessibility', state: themeSummary, draw: displayPanel },
  { title: 'Profile', state: profileState, draw: profilePanel },
  { title: 'About Zarn', state: () => `Version ${VERSION}`, draw: about },
  { title: 'Install', state: () => 'Running in the browser', draw: installation },
];
