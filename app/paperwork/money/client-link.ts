/** The link that carries a whole quote or invoice to the client, and the sheet that hands it over. */
import { h } from '../../core/base/element';
import { OUTSIDE, siteBase } from '../../core/base/links';
import { reason } from '../../core/base/text';
import { byId } from '../../core/store/database';
import type { Booking } from '../../core/store/model';
import { button } from '../../core/ui/blocks';
import { copyText, shareOrCopy } from '../../core/ui/copy-text';
import { oneAtATime } from '../../core/ui/load';
import { toast } from '../../core/ui/messages';
import { sheet } from '../../core/ui/sheet';
import { qrSvg } from '../../qr/svg';
import { docName, docTitle, payButtons } from '../document/content';
import type { MoneyKind } from '../document/snapshot';
import { snapshot } from './client-copy';
import { copyIfLong, mailtoFor } from './mail';

/** The booking as stored now, or the rendered copy if it is gone. */
export const latest = (booking: Booking): Booking => byId('bookings', booking.id) ?? booking;

export async function shareLink(booking: Booking, kind: MoneyKind): Promise<string> {
  const { pack } = await import('../../formats/packed-link');
  return `${siteBase()}invoice.html#${await pack(snapshot(latest(booking), kind))}`;
}

/** Resolves to null if the link can't be made; the user has then been told. */
export const tryShareLink = (booking: Booking, kind: MoneyKind): Promise<string | null> =>
  shareLink(booking, kind).catch((failure: unknown) => {
    toast(`Could not make the link: ${reason(failure)}`);
    return null;
  });

export const openShareSheet = oneAtATime(async (booking: Booking, kind: MoneyKind): Promise<void> => {
  const link = await tryShareLink(booking, kind);
  if (!link) return;
  const doc = snapshot(latest(booking), kind);
  const mail = mailtoFor(latest(booking), kind, link);
  const box = h('textarea', { rows: 4, readOnly: true, 'aria-label': 'Link for the client', value: link });
  const copy = async (): Promise<boolean> => {
    const copied = await copyText(link, 'Link copied', 'Select the link and copy it');
    if (!copied) {
      box.focus();
      box.select();
    }
    return copied;
  };
  const share = (): Promise<boolean> =>
    shareOrCopy({ title: docTitle(doc), text: docTitle(doc), url: link }, copy);
  sheet(
    `Link for the client · ${docName(doc)}`,
    h(
      'div',
      { class: 'stack client-link' },
      h(
        'p',
        { class: 'muted' },
        `The whole ${kind} is inside the link itself, so nothing is stored online. Anyone who has the link can read it, so send it to the client only.`,
        payButtons(doc).length > 0 && ' It opens with Pay buttons for the balance.',
      ),
      box,
      h(
        'div',
        { class: 'client-link-ways' },
        button('📋 Copy link', copy, 'primary'),
        button('📤 Share…', share),
        h('a', { class: 'btn', href: mail.href, onclick: () => copyIfLong(mail) }, '✉ Email it'),
        h('a', { class: 'btn', href: link, ...OUTSIDE }, 'Open preview'),
      ),
      linkCode(link),
    ),
  );
});

function linkCode(link: string): HTMLElement {
  const square = h('div', { class: 'qr-box', role: 'img', 'aria-label': 'QR code' });
  const figure = h('figure', null, square, h('figcaption', { class: 'hint' }, 'Scan to open it on a phone'));
  qrSvg(link, { cellSize: 2 }).then(
    markup => (square.innerHTML = markup),
    // A long document doesn't fit in a code. The link itself still works.
    () => figure.remove(),
  );
  return figure;
}
