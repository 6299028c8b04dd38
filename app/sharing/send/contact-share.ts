/** The link to the user's own contact card, and the sheet that hands it over. */
import { h } from '../../core/base/element';
import { db } from '../../core/store/database';
import { sheet } from '../../core/ui/sheet';
import { linkPanel } from '../../qr/link-panel';
import type { ContactSharing } from '../../resources/slots';
import { CONTACT_FIELDS, vcard, vcardFile, type SentContact } from '../documents/contact';
import { VERSION } from '../documents/rules';
import { linkTo, reportLinkFailure, withoutEmpty } from './link';
import { mailBody } from './mail-body';

/**
 * Trims before dropping, so a field of nothing but spaces becomes '' and is left out of the card.
 * `v` and `kind` are set outside `withoutEmpty` and are present even when the profile is blank.
 */
export const contactSnapshot = (profile = db.profile): SentContact => ({
  v: VERSION,
  kind: 'contact',
  ...withoutEmpty(Object.fromEntries(CONTACT_FIELDS.map(key => [key, profile[key].trim()]))),
});

/**
 * Rejects with `LinkTooLongError` when the card is too big, and the advice given here ends that
 * message.
 */
export const contactLink = async (profile = db.profile): Promise<string> =>
  linkTo(contactSnapshot(profile), 'Shorten your details.');

export async function openContactShare(profile = db.profile): Promise<void> {
  const link = await contactLink(profile).catch(reportLinkFailure);
  // A failure has been shown as a toast by now and leaves no link, so the sheet stays closed.
  if (!link) return;
  const { box, elements } = linkPanel(link, {
    label: 'Link to your contact card',
    title: profile.name || 'Contact card',
    subject: profile.name ? `Contact details: ${profile.name}` : 'Contact details',
    // Passes the same profile on, or the mail would be signed from `db.profile` even when another
    // card is shared.
    body: text =>
      mailBody(
        [
          'Hi,',
          'Here are my contact details:',
          text,
          'Open it to save them to your phone, or to add me to your own Zarn.',
        ],
        profile,
      ),
  });
  sheet('My contact card', [
    h(
      'p',
      null,
      'A link to a small page with your name, title, business, phone, email, website and where you are based. Whoever opens it can save your details to their phone, or add you to the Crew list in their own Zarn.',
    ),
    h(
      'p',
      { class: 'muted small' },
      'Everything is inside the link itself, so nothing is stored online. Anyone who has the link can read it.',
    ),
    elements,
  ]);
  // Comes after `sheet`, because an element can't take focus while it is outside the document.
  box.focus();
}

export const sharing: ContactSharing = { contactLink, openContactShare, vcard, vcardFile };
