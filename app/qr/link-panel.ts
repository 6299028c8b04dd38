/** The ways to hand a finished link to someone: copy, share sheet, e-mail, preview and QR code. */
import { h, nodes, type Child } from '../core/base/element';
import { mailUrl, OUTSIDE_LINK } from '../core/base/links';
import { button } from '../core/ui/components';
import { copyText, shareOrCopy } from '../core/ui/copy-text';
import { QR_LARGE, QR_MAX, qrCaution } from './limits';
import './link-panel.css';
import { qrSvg } from './svg';

export interface LinkPanelOptions {
  /** The accessible name of the text box. */
  label: string;
  /** The title for the share sheet. */
  title: string;
  /** The e-mail's recipients. */
  to?: string[];
  /** Names those whom the e-mail doesn't reach. Shown under its button. */
  missed?: Child;
  mailLabel?: string;
  subject: string;
  /** Returns the e-mail's body around the link, or around its placeholder. */
  body: (link: string) => string;
  /** The note under the QR code. No code is shown without it. */
  qr?: string;
  /** Shown instead of the code if the link is too long for one. */
  tooLong?: string;
  /** A sheet's foot, which then gets the buttons that share and copy, so that they are always in view. */
  foot?: HTMLElement;
}

interface LinkPanel {
  /** The text box that holds the link. */
  box: HTMLTextAreaElement;
  elements: Node[];
}

/** Some mail apps cut a mailto address at about 2,000 characters, so a longer link goes through the clipboard. */
const MAIL_LINK_MAX = 1700;

/** An empty `link` gives a disabled panel, to show while the link is being made. */
export function linkPanel(link: string, options: LinkPanelOptions): LinkPanel {
  const { label, title, missed, qr, tooLong = '', foot } = options;
  const { box, elements } = linkControls(link, label, { title }, mailLink(link, options), { foot });
  return { box, elements: nodes(elements, missed, link && qr && qrWithNote(link, qr, tooLong)) };
}

/**
 * The text box and the buttons alone, for a caller that writes its own e-mail.
 * @param share what the share sheet gets besides the link
 * @param options.onSent called after the link was copied or shared
 */
export function linkControls(
  link: string,
  label: string,
  share: ShareData,
  mail: HTMLElement,
  { foot, onSent }: { foot?: HTMLElement; onSent?: () => void } = {},
): LinkPanel {
  const box = h('textarea', { class: 'link-box', readOnly: true, rows: 4, 'aria-label': label, value: link });
  // Setting the value puts the caret at the end, so focusing the textarea would scroll the link's start out of view.
  box.setSelectionRange(0, 0);
  const copy = async (): Promise<boolean> => {
    const copied = await copyText(link, 'Link copied', 'Select the link and copy it');
    if (!copied) {
      box.focus();
      box.select();
    }
    return copied;
  };
  const send = (way: () => Promise<boolean>) => async (): Promise<void> => {
    if (await way()) onSent?.();
  };
  const copyButton = button('📋 Copy link', send(copy), 'primary', { disabled: !link });
  const shareButton = button(
    '📤 Share…',
    send(() => shareOrCopy({ ...share, url: link }, copy)),
    '',
    { disabled: !link },
  );
  foot?.replaceChildren(shareButton, copyButton);
  const buttons = h(
    'div',
    { class: 'link-buttons' },
    !foot && [copyButton, shareButton],
    mail,
    h('a', { class: 'btn', ...OUTSIDE_LINK, ...target(link) }, 'Open preview'),
  );
  return { box, elements: [box, buttons] };
}

/**
 * Renders the link's QR code with `note` below it. The figure removes itself if the QR library can't be loaded, since
 * the link works without it.
 */
export function qrWithNote(link: string, note: string, tooLong: string): HTMLElement {
  if (link.length > QR_MAX) return h('p', { class: 'link-code muted small' }, tooLong);
  const figure = h('figure', { class: link.length > QR_LARGE ? 'link-code large' : 'link-code' });
  const caution = qrCaution(link);
  qrSvg(link, { cellSize: 2 }).then(
    html =>
      figure.append(
        h('div', { class: 'code-box', role: 'img', 'aria-label': 'QR code of the link', html }),
        h('figcaption', { class: 'muted small' }, caution ? `${note}. ${caution}` : note),
      ),
    () => figure.remove(),
  );
  return figure;
}

function mailLink(link: string, options: LinkPanelOptions): HTMLElement {
  const { to = [], mailLabel = '✉ Email it', subject, body } = options;
  const long = link.length > MAIL_LINK_MAX;
  const href = link && mailUrl(to, { subject, body: body(long ? '[Paste the link here]' : link) });
  const onclick = (): void => {
    if (!long || !navigator.clipboard) return;
    void copyText(
      link,
      'The link is long, so it was copied: paste it into the email',
      'Copy the link above and paste it into the email',
    );
  };
  return h('a', { class: 'btn', onclick, ...target(href) }, mailLabel);
}

/** An anchor has no disabled state. Without `href` it does nothing, and needs its role spelled out. */
const target = (href: string) => (href ? { href } : ({ role: 'link', 'aria-disabled': true } as const));
