/** A quote, its invoice and a payment, from start to finish, on a practice job. */
import { onUse } from '../../../core/ui/load';
import { closeSheets, openWork, revealSetting } from '../hooks';
import {
  ensurePracticeInvoice,
  ensurePracticeQuote,
  moneyView,
  practiceRemover,
  quoteState,
  recordHalf,
  toPracticeJob,
} from '../practice-job';
import { C, T } from '../tutorial';

/**
 * The import() sits inside an arrow function, so loading this file does not by itself request the
 * sheet's module: that happens when the arrow is run. The Money overview card awaits the result
 * and allows for getting nothing back.
 */
const overview = onUse('the money overview', () => import('../../../paperwork/money/overview-sheet'));

/** Something in the "Quotes & invoices" section of Settings. */
const setting = (selector: string): string => `#page details[data-s="Quotes & invoices"] ${selector}`;

/**
 * The order is a storyline: the hooks take one practice job from quote to sent, accepted, invoiced
 * and half paid, and the last card offers to remove it. Cards without a hook use the page left by
 * the one before, so State and total, Change it and Send it need the quote that The quote opened.
 * Hooks that need an argument are wrapped in an arrow, or they would run while the array is built;
 * revealSetting is called at once because its result is the hook. The last card spreads C to add a
 * body and a hook.
 */
export const moneyCourseSteps = [
  C(
    'Quotes and invoices, start to finish',
    'Quote a job, invoice it and get paid, in about five minutes. It is a practice job, so your own numbers are not used up, and the last card removes it. Next and Back turn the cards, and Skip ends the walkthrough.',
  ),
  C(
    'How it works',
    'A booking has one quote and one invoice. A quote is drafted, sent and accepted, and an invoice drafted, sent and paid. Marking them also ticks the project’s checklist. Numbers count up from your own prefixes, such as INV-.',
  ),
  T(
    'Your rates, once',
    'What you charge for a shoot day, an hour of editing, an hour of overtime and your equipment. The lines that Zarn suggests then come with prices. Your crew’s rates are on their own cards.',
    setting('.grid2'),
    { go: 'settings', before: revealSetting('Quotes & invoices') },
  ),
  T(
    'Tax, numbering and terms',
    'Your tax, the prefixes and next numbers, how long a quote is valid, and when an invoice is due. Payment terms, below, are on every invoice.',
    setting('.grid2 ~ .grid2'),
  ),
  T(
    'Your price list',
    'The lines you charge again and again. It starts from typical rates in your region, for you to change.',
    setting('.price-list-btn'),
  ),
  T(
    'Getting paid',
    'Add the ways in which clients can pay you. Those with a link become Pay buttons on your invoices, and the others are printed as instructions.',
    setting('.pay-methods'),
  ),
  T(
    'The practice job',
    'This booking was made for the walkthrough. Its quote and invoice are in here.',
    '#bk-work > summary',
    { before: () => toPracticeJob() },
  ),
  T(
    'Quote and invoice rows',
    'Each row has the number, state and total. Create starts a document, and Open goes to it.',
    '#bk-money',
    {
      // Goes to the practice job again, although the card before did so too, so that this one does
      // not depend on the page it finds. The wait matters: openWork starts once the move has
      // finished.
      async before() {
        await toPracticeJob();
        await openWork();
      },
    },
  ),
  T(
    'The quote',
    'Zarn made this quote from the booking, with example prices where you have set none. This switch goes to the invoice and back.',
    '.money-page .seg',
    {
      // The quote is seen to first and shown second, so the view is not asked for before there is
      // a quote to show. The next three cards have no hook and look inside the same .money-page.
      async before() {
        await ensurePracticeQuote();
        await moneyView('quote');
      },
    },
  ),
  T(
    'State and total',
    'A new quote is a draft. This line changes once it is sent and accepted.',
    '.money-page .status-line',
  ),
  T(
    'Change it',
    '✏️ Edit changes the lines and prices. The + buttons add lines from the booking or your price list.',
    '.money-page .tools-row',
  ),
  T(
    'Send it',
    'Send the quote in any of these ways, then tap Mark as sent, above. That also ticks “Quote / estimate sent” in the Quoted stage.',
    '.money-page .actions ~ .actions',
  ),
  T(
    'Sent, then accepted',
    'The quote is now marked as sent. The Money overview adds up the quotes that await an answer. When your client agrees, tap ✅ Accepted.',
    '.money-page .status-line',
    { before: () => quoteState('Sent') },
  ),
  T(
    'The client’s link',
    'Your client opens this link on any phone or computer. The quote itself is inside the link, so nothing is stored online.',
    '.money-page .pay-actions',
  ),
  T(
    'Now the invoice',
    'The quote is accepted. Start the invoice from the quote, from the hours you logged or from the booking. Here, Next makes it from the quote.',
    '.money-page .stack .actions',
    {
      // Accepts the quote and turns to the invoice side, but stops short of making the invoice.
      // The text promises that Next does that, and ensurePracticeInvoice is indeed the hook of the
      // following card.
      async before() {
        await quoteState('Accepted');
        await moneyView('invoice');
      },
    },
  ),
  T(
    'The invoice',
    'It has the quote’s lines, is due 14 days after it was made, and is marked as sent. It counts as unpaid until the money is there. Once it is overdue, Zarn reminds you.',
    '.money-page .status-line',
    { before: ensurePracticeInvoice },
  ),
  T(
    'Record a payment',
    'Tap 💳 Record a payment when money arrives. It can be a part: the balance stays open. The last payment marks the invoice as paid, and ticks Paid in the Delivered stage.',
    '.money-page .pay-actions',
  ),
  T(
    'Payments received',
    'Half of the invoice is paid. Every payment is listed here, with the balance.',
    '.money-page .pay-list',
    {
      // The card before invites a tap on Record a payment, so a sheet may still be open. It is
      // closed before the half payment is recorded, and the list on the page can then be shown.
      async before() {
        await closeSheets();
        await recordHalf();
      },
    },
  ),
  T(
    'The document',
    'The invoice as your client sees it: the lines, the tax, what is paid and what is still due.',
    '.money-page .cs-paper',
  ),
  T(
    'The Money overview',
    '💰 Money, on the Bookings page, adds up all your quotes and invoices. The practice job is in the list but not in the sums. Below the list is a spreadsheet for your accountant, once you have invoices.',
    '.sheet .stats',
    {
      // Other sheets are closed first, because .sheet .stats could otherwise match in one of them.
      // If the module does not arrive, ?. skips the opening and the hook still ends normally.
      // openMoney is handed a callback that does nothing, since the course has no work for it.
      async before() {
        await closeSheets();
        (await overview())?.openMoney(() => {});
      },
    },
  ),
  {
    ...C(
      'Tidy up',
      'Quote, accept, invoice, get paid. Remove the practice job now, or keep it to try more and delete it later. Your own numbers are untouched.',
    ),
    before: closeSheets,
    body: practiceRemover,
  },
];
