/** The Me section: the user's own card, with a QR code that hands it to another phone. */
import { h, type Child } from '../../core/base/element';
import { initials } from '../../core/base/initials';
import { mailUrl, OUTSIDE_LINK, safeUrl, telUrl } from '../../core/base/links';
import { joinWithDots } from '../../core/base/text';
import { db } from '../../core/store/database';
import { lsGet, lsSet } from '../../core/store/device';
import type { Profile } from '../../core/store/model';
import { button, kv, tabs } from '../../core/ui/components';
import { equalSegments } from '../../core/ui/control-rows';
import { facts } from '../../core/ui/facts';
import { oneAtATime } from '../../core/ui/load';
import { selfDrawn } from '../../core/ui/redraw';
import { shareOrDownload } from '../../core/ui/save-or-share';
import type { Section } from '../../core/ui/section';
import { openSettingsSection } from '../../core/ui/settings-section';
import { contactSharing, type ContactSharing } from '../slots';
import { codeFigure, hasDetails, MODES, type CodeMode } from './code';
import './me.css';

/**
 * Lives outside `render`, so the choice survives re-renders, while the stored copy carries it over
 * to the next start. A missing or unknown stored value matches no entry of `MODES` and gives
 * 'card'.
 */
let mode: CodeMode = MODES.find(([key]) => key === lsGet('huvo-me-code'))?.[0] ?? 'card';

/** Load the `contactSharing` slot before rendering this section. */
export const me: Section = { id: 'me', label: 'Me', icon: '🪪', render };

function render(page: HTMLElement): void {
  const { profile } = db;
  // One entry is used, the first. Without it the card shows the identity alone, with no code and
  // no sharing buttons.
  const [sharing] = contactSharing.entries();
  page.append(
    h(
      'div',
      { class: 'page-head' },
      h('h1', null, 'Me'),
      button(
        'Edit in Settings →',
        () => openSettingsSection('Profile'),
        hasDetails(profile) ? '' : 'primary',
        {
          title: 'Your details are changed under Settings → General → Profile',
        },
      ),
    ),
    h(
      'div',
      { class: 'me' },
      h('section', { class: 'card id-card' }, identity(profile), sharing && handOver(profile, sharing)),
      contactRows(profile),
      profile.bio && h('p', { class: 'card as-typed' }, profile.bio),
    ),
  );
}

function identity({ name, title, business, location }: Profile): HTMLElement {
  // The pointer to Settings appears while name, title and business are all empty. With just a
  // name, this is false and the subtitle line is left out.
  const subtitle = joinWithDots(title, business) || (!name && 'Settings → General → Profile');
  return h(
    'div',
    { class: 'me-identity' },
    h('span', { class: 'me-badge', 'aria-hidden': true }, initials(name)),
    h(
      'div',
      null,
      h('h2', null, name || 'Add your name'),
      subtitle && h('p', { class: 'muted' }, facts(subtitle)),
      location && h('p', { class: 'muted small' }, `📍 ${location}`),
    ),
  );
}

/** The mode switch, the code and the sharing buttons. */
function handOver(profile: Profile, sharing: ContactSharing): Child {
  const site = safeUrl(profile.website);
  // A name, phone or email is enough. A website doesn't count, so a profile with nothing else gets
  // a Website code while both sharing buttons stay disabled.
  const disabled = !hasDetails(profile);
  // Both wrapped actions are made outside the part that redraws itself, so switching the mode
  // leaves the buttons and their wrappers in place.
  const shareFile = oneAtATime(() =>
    shareOrDownload(sharing.vcardFile(profile), { title: profile.name, saved: 'Saved .vcf file' }),
  );
  const openLink = oneAtATime(() => sharing.openContactShare(profile));
  // Holds the tabs and the code together, because both depend on `mode`. The click handler can
  // refer to this constant inside its own initializer, since it runs long after the assignment.
  const switchAndCode: HTMLElement = selfDrawn(h('div', { class: 'stack' }), redraw => [
    equalSegments(
      tabs('What the QR code hands over', MODES, mode, picked => {
        // Has to be set before `redraw`, which reads it to mark the selected tab and to build the
        // code.
        mode = picked;
        lsSet('huvo-me-code', picked);
        // The focus lookup comes after this, because it searches for the tab that the new drawing
        // marks as selected.
        redraw();
        // Safari doesn't focus a button that is clicked.
        switchAndCode.querySelector<HTMLElement>('[aria-selected="true"]')?.focus();
      }),
    ),
    codeFigure(mode, profile, sharing),
  ]);
  return [
    switchAndCode,
    h(
      'div',
      { class: 'me-buttons' },
      button('Share contact (.vcf)', shareFile, disabled ? '' : 'primary', { disabled }),
      button('🔗 My card’s link…', openLink, '', { disabled, 'data-fk': 'card-link' }),
      site && h('a', { class: 'btn', href: site, ...OUTSIDE_LINK }, '🌐 Open website'),
    ),
  ];
}

function contactRows({ phone, email, website }: Profile): HTMLElement | null {
  // A website alone doesn't bring up this card. It adds a row once there is a phone number or an
  // email address.
  if (!phone && !email) return null;
  const site = safeUrl(website);
  const rows = kv(
    ['Phone', phone && h('a', { href: telUrl(phone) }, phone)],
    ['Email', email && h('a', { href: mailUrl(email) }, email)],
    ['Website', site && h('a', { href: site, ...OUTSIDE_LINK }, website)],
  );
  rows?.classList.add('card');
  return rows;
}
