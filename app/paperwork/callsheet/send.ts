/** Sends a call sheet, and records that it went out. */
import { itemId } from '../../bookings/workflow/checklists';
import { setCheck } from '../../bookings/workflow/ticks';
import { fmtShort } from '../../core/base/dates';
import { h, type Child } from '../../core/base/element';
import { count } from '../../core/base/text';
import { byId, changeRecord } from '../../core/store/database';
import type { Booking } from '../../core/store/model';
import { current } from '../../core/store/queries';
import { copyText } from '../../core/ui/copy-text';
import { toast } from '../../core/ui/messages';
import { printElement } from '../../core/ui/print';
import { htmlDocument } from '../html-document';
import { fittedMailUrl } from '../mail-link';
import { sendButtons, type Sendable } from '../send-buttons';
import { slug } from '../slug';
import { crewMail } from './crew-mail';
import { renderDoc } from './document';
import { sheetTitle } from './labels';
import { callSheetPdf } from './pdf';
import { boardTime, castFingerprint, sentPrint } from './state';
import { sheetOf } from './stored-sheet';
import { callSheetText } from './text';

/**
 * Ticks the checklist item and stores the marks that `sheetState` compares later. An id without a
 * booking changes nothing and shows no toast.
 */
export function markSent(id: string): void {
  if (!byId('bookings', id)) return;
  setCheck({ id }, itemId('Prepped', 'Call sheet sent'), true);
  changeRecord('bookings', id, stored => {
    const sheet = sheetOf(stored);
    // The marks come from `stored`, the record being written, so they describe what is saved with
    // them. `sentBoard` and `sentEdited` keep the board's and the sheet's own timestamps: if an
    // edit is stamped 12:05 by a fast clock and the sheet goes out at 12:00, only a stamp after
    // 12:05 counts as a later edit.
    stored.callSheet = {
      ...sheet,
      sentAt: Date.now(),
      sentBoard: boardTime(stored),
      sentEdited: sheet.editedAt,
      sentHash: sentPrint(stored),
      sentCast: castFingerprint(stored),
    };
  });
  toast('Marked: call sheet sent');
}

const printCallSheet = (booking: Booking): Promise<boolean> => printElement(renderDoc(booking));

export const callSheetHtml = (booking: Booking): string =>
  htmlDocument(sheetTitle(booking), renderDoc(booking));

/** @param ready whether sending is what the user most likely came to do */
export function sendActions(booking: Booking, ready: boolean): Child {
  // The mail link is built at once from the booking passed in, while the other ways of sending
  // call `current` at the moment of use.
  const { to, missed } = crewMail(booking);
  return [
    sendButtons(
      () => sendable(current(booking)),
      mailLink(booking, to, ready),
      () => markSent(booking.id),
    ),
    missed,
  ];
}

/**
 * The title and file name are worked out when the object is made. The four formats are functions,
 * so none is rendered until its button asks for it.
 */
const sendable = (booking: Booking): Sendable => ({
  title: sheetTitle(booking),
  fileName: `call-sheet-${slug(booking.title, 'shoot')}-${booking.date}`,
  text: () => callSheetText(booking),
  print: () => printCallSheet(booking),
  html: () => callSheetHtml(booking),
  pdf: () => callSheetPdf(booking),
});

function mailLink(booking: Booking, to: string[], ready: boolean): HTMLElement {
  const body = callSheetText(booking);
  // `shortBody` tells the sender to paste, so it is only right together with the copy that
  // `onclick` makes when `shortened` is set.
  const { href, shortened } = fittedMailUrl(to, {
    subject: `${sheetTitle(booking)} — ${fmtShort(booking.date)}`,
    body,
    shortBody: 'The call sheet is copied: paste it here.\n\n',
  });
  return h(
    'a',
    {
      class: ready ? 'btn primary' : 'btn',
      href,
      title: to.length ? `To: ${count(to.length, 'crew member')}` : 'No crew email addresses yet',
      'data-fk': 'send:mail',
      // The default action is not prevented, so the link still opens. The click itself counts as
      // the sending, and marking doesn't wait for the clipboard.
      onclick: () => {
        if (shortened)
          void copyText(
            body,
            'The call sheet is long, so it was copied: paste it into the email',
            'Use Copy text, then paste it into the email',
          );
        markSent(booking.id);
      },
    },
    to.length ? `✉ Email crew (${to.length})` : '✉ Email',
  );
}
