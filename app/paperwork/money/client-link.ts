/** The link that carries a whole quote or invoice to the client, and the sheet that hands it over. */
import { h } from '../../core/base/element';
import { siteBase } from '../../core/base/site-base';
import { reason } from '../../core/base/text';
import type { Booking } from '../../core/store/model';
import { current } from '../../core/store/queries';
import { oneAtATime } from '../../core/ui/load';
import { busy, toast } from '../../core/ui/messages';
import { sheet } from '../../core/ui/sheet';
import { linkControls, qrWithNote } from '../../qr/link-panel';
import { docName, docTitle, payButtons } from '../document/content';
import type { MoneyKind } from '../document/snapshot';
import { snapshot } from './client-copy';
import { copyIfLong, mailtoFor } from './mail';
import { noteSending } from './sent-drafts';

export async function shareLink(booking: Booking, kind: MoneyKind): Promise<string> {
  const { pack } = await import('../../formats/packed-link');
  return `${siteBase()}invoice.html#${await pack(snapshot(current(booking), kind))}`;
}

/** Resolves to null if the link can't be made; the user has then been told. */
export const tryShareLink = (booking: Booking, kind: MoneyKind): Promise<string | null> =>
  shareLink(booking, kind).catch((failure: unknown) => {
    toast(`Could not make the link: ${reason(failure)}`);
    return null;
  });

export const openShareSheet = oneAtATime(async (booking: Booking, kind: MoneyKind): Promise<void> => {
  const link = await busy('Making the link…', tryShareLink(booking, kind));
  if (!link) return;
  const doc = snapshot(current(booking), kind);
  const mail = mailtoFor(current(booking), kind, link);
  const onSent = (): void => noteSending(booking.id, kind);
  const onclick = (): void => {
    copyIfLong(mail);
    onSent();
  };
  const mailButton = h('a', { class: 'btn', href: mail.href, onclick }, '✉ Email it');
  const share = { title: docTitle(doc), text: docTitle(doc) };
  sheet(
    `Link for the client · ${docName(doc)}`,
    h(
      'div',
      { class: 'stack' },
      h(
        'p',
        { class: 'muted' },
        `The whole ${kind} is inside the link itself, so nothing is stored online. Anyone who has the link can read it, so send it to the client only.`,
        payButtons(doc).length > 0 && ' It opens with Pay buttons for the balance.',
      ),
      linkControls(link, 'Link for the client', share, mailButton, { onSent }).elements,
      qrWithNote(link, 'Scan to open it on a phone', `This ${kind} is too long for a QR code.`),
    ),
  );
});
