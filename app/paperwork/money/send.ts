/** The ways a quote or invoice leaves the app. All of them start from its snapshot, so they show the same figures. */
import { h } from '../../core/base/element';
import type { Booking } from '../../core/store/model';
import { current } from '../../core/store/queries';
import { button } from '../../core/ui/components';
import { oneAtATime } from '../../core/ui/load';
import { printElement } from '../../core/ui/print';
import type { PdfDocument } from '../../formats/pdf/make';
import { qrSvg } from '../../qr/svg';
import { docName, docTitle } from '../document/content';
import { isLatin, latinFormats } from '../document/format';
import { pdfDocument } from '../document/pdf';
import { renderDoc } from '../document/render';
import type { MoneyKind } from '../document/snapshot';
import { docText } from '../document/text';
import { htmlDocument } from '../html-document';
import { sendButtons, type Sendable } from '../send-buttons';
import { slug } from '../slug';
import { billTo, shootDates, snapshot } from './client-copy';
import { shareLink, tryShareLink } from './client-link';
import { noteSending } from './sent-drafts';
import { addressesOf, copyIfLong, mailtoFor, plainMail } from './mail';

/** @param pending receives a promise for each QR code that is still being drawn */
export const renderMoneyDoc = (
  booking: Booking,
  kind: MoneyKind,
  pending?: Promise<unknown>[],
): HTMLElement => renderDoc(snapshot(booking, kind), { qr: qrSvg, pending });

const moneyText = (booking: Booking, kind: MoneyKind): string => docText(snapshot(booking, kind));

function moneyPdf(booking: Booking, kind: MoneyKind): PdfDocument {
  const doc = snapshot(booking, kind);
  // The PDF fonts are Latin only, so shoot dates in another script would print as "?". Format them again.
  return pdfDocument(
    isLatin(doc.when ?? '') ? doc : { ...doc, when: shootDates(booking, latinFormats().date) },
  );
}

export const sendRow = (booking: Booking, kind: MoneyKind): HTMLElement =>
  sendButtons(
    () => sendable(current(booking), kind),
    mailButton(booking, kind),
    () => noteSending(booking.id, kind),
  );

export function reminderButton(booking: Booking): HTMLElement {
  // Safari only writes to the clipboard during the tap itself, so the link is made beforehand.
  let prepared: string | undefined;
  shareLink(booking, 'invoice').then(link => (prepared = link), console.warn);
  const remind = async (): Promise<void> => {
    const link = prepared ?? (await tryShareLink(booking, 'invoice'));
    if (!link) return;
    const mail = mailtoFor(current(booking), 'invoice', link, 'remind');
    copyIfLong(mail);
    location.href = mail.href;
  };
  return button('⏰ Send a reminder', oneAtATime(remind));
}

function sendable(booking: Booking, kind: MoneyKind): Sendable {
  const doc = snapshot(booking, kind);
  const name = `${kind}-${slug(doc.number, 'doc')}`;
  return {
    title: docName(doc),
    fileName: `${name}-${slug(booking.title, 'doc')}`,
    pageFileName: name,
    text: () => moneyText(booking, kind),
    pdf: () => moneyPdf(booking, kind),
    print: async () => printElement(await renderWithCodes(booking, kind)),
    html: async () => htmlDocument(docTitle(doc), await renderWithCodes(booking, kind)),
  };
}

/** Renders the document, and resolves once its QR codes are in it. */
async function renderWithCodes(booking: Booking, kind: MoneyKind): Promise<HTMLElement> {
  const pending: Promise<unknown>[] = [];
  const element = renderMoneyDoc(booking, kind, pending);
  await Promise.all(pending);
  return element;
}

/** Carries the plain text at first, and the client's link too once that is made. */
function mailButton(booking: Booking, kind: MoneyKind): HTMLElement {
  const to = addressesOf(billTo(booking).contacts);
  let mail = plainMail(booking, kind);
  const anchor = h(
    'a',
    {
      class: 'btn',
      href: mail.href,
      title: to.length ? `To: ${to.join(', ')}` : noAddressHint(booking),
      'data-fk': 'send:mail',
      onclick: () => {
        copyIfLong(mail);
        noteSending(booking.id, kind);
      },
    },
    to.length ? `✉ Email client (${to.length})` : '✉ Email',
  );
  shareLink(booking, kind).then(link => {
    mail = mailtoFor(booking, kind, link);
    anchor.href = mail.href;
  }, console.warn);
  return anchor;
}

/** No recipient has an address here, so any address on the booking belongs to a contact that a shared link brought. */
const noAddressHint = ({ stakeholders = [] }: Booking): string =>
  addressesOf(stakeholders).length
    ? 'On a booking added from a shared link this goes to the person who shared it and to contacts you add yourself: give one of them an email address on the booking'
    : 'Add contact emails on the booking';
