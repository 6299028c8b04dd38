/** The QR code on the Me page: what it holds in each mode, and how it is painted. */
import { h } from '../../core/base/element';
import { safeUrl } from '../../core/base/links';
import type { Profile } from '../../core/store/model';
import { couldNotLoad } from '../../core/ui/load';
import { loadQR } from '../../qr/libraries';
import { QR_MAX, qrCaution } from '../../qr/limits';
import { qrSvg } from '../../qr/svg';
import type { ContactSharing } from '../slots';

export const MODES = [
  ['card', 'Contact card'],
  ['vcard', 'Phone contacts'],
  ['site', 'Website'],
] as const;
export type CodeMode = (typeof MODES)[number][0];

interface Code {
  caption: string;
  /** The image's accessible name. */
  label: string;
  /** Missing if the profile has nothing to put into this code. */
  text?: () => string | Promise<string>;
}

export const hasDetails = ({ name, phone, email }: Profile): boolean => !!(name || phone || email);

/** Returns the code's box and caption. The code itself appears once it is made. */
export function codeFigure(mode: CodeMode, profile: Profile, sharing: ContactSharing): HTMLElement {
  const code = codeOf(mode, profile, sharing);
  const box = h('div', { class: 'qr code-box', role: 'img', 'aria-label': 'QR code' });
  const caption = h('figcaption', { class: 'muted small' }, code.caption);
  void paintQR(box, caption, code, mode === 'card');
  return h('figure', { class: 'me-code' }, box, caption);
}

function codeOf(mode: CodeMode, profile: Profile, { contactLink, vcard }: ContactSharing): Code {
  const site = safeUrl(profile.website);
  const filled = hasDetails(profile);
  switch (mode) {
    case 'site':
      return {
        caption: site || 'Add your website first',
        label: `QR code for ${site}`,
        ...(site && { text: () => site }),
      };
    case 'vcard':
      return {
        caption: 'Scan to save my details straight into a phone’s contacts. No connection needed.',
        label: `QR code with contact details for ${profile.name}`,
        ...(filled && { text: () => vcard(profile) }),
      };
    case 'card':
      return {
        caption:
          'Scan to open my contact card: save it to a phone, or add it to Zarn. The other phone needs a connection; Phone contacts works without one.',
        label: `QR code that opens the contact card of ${profile.name}`,
        ...(filled && { text: () => contactLink(profile) }),
      };
  }
}

/** Every render makes a new box, so a code that arrives late can't replace the code of another mode. */
async function paintQR(box: HTMLElement, caption: HTMLElement, code: Code, isLink: boolean): Promise<void> {
  if (!code.text) return showMessage(box, 'Add your details to generate a QR code.');
  try {
    await loadQR();
  } catch {
    return showMessage(box, couldNotLoad('the QR code'));
  }
  try {
    const text = await code.text();
    if (isLink && text.length > QR_MAX) throw new RangeError('The link is too long for a QR code.');
    // Level M survives glare better, but holds only about 2,300 bytes.
    box.innerHTML = await qrSvg(text, { level: 'M' }).catch(() => qrSvg(text, { level: 'L' }));
    box.ariaLabel = code.label;
    if (isLink && qrCaution(text)) caption.append(` ${qrCaution(text)}`);
  } catch {
    showMessage(box, 'Too much data for a QR code — shorten your details.');
  }
}

function showMessage(box: HTMLElement, message: string): void {
  // Screen readers skip the text inside an image.
  box.removeAttribute('role');
  box.removeAttribute('aria-label');
  box.classList.add('no-code');
  box.textContent = message;
}
