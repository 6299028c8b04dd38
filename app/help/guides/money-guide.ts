/** The text of the quotes and invoices guide, in the order of a job. */
import type { GuideSection } from './guide';

/**
 * openGuide shows the sections in array order: the first string of each becomes the heading and
 * every further one a paragraph. In paragraphs, withIcons turns the space after an icon or a plus
 * sign into a no-break space, so "＋ From the booking" can't break right after its sign. Type an
 * ordinary space there. Headings don't go through that step. The intro in openMoneyGuide promises
 * five minutes of reading as fixed text, so it has to be changed by hand if this text grows much.
 */
export const MONEY_GUIDE: readonly GuideSection[] = [
  [
    'How quotes and invoices work',
    'Each booking can have one quote and one invoice. On the booking’s page, open “Workflow, budget, quote & invoice”: they are under Money. A quote starts as a draft, is sent, and is then accepted or declined. An invoice starts as a draft, is sent and is paid. Void cancels one that should never have gone out.',
    'Numbers follow on by themselves, from the ones in Settings. When you mark a document as sent or paid, Zarn also ticks that line in the job’s checklist: the quote under Quoted, the invoice under Delivered.',
  ],
  [
    'Before the first quote',
    'Enter your rates once, under Settings → Work & billing → Quotes & invoices: for a day, an hour of editing, an hour of overtime, and your equipment per day. Each crew member’s rate is on their own card in Crew. An hourly rate is quoted for the hours of a standard day, for each shoot day.',
    'The same page has your tax, how long quotes are valid, when invoices are due, your payment terms, and the ways to pay you.',
    '🏷 Edit the price list is there too, for lines that you charge again and again. It starts from typical freelance rates where you work, and you can change every one.',
  ],
  [
    'Making the quote',
    'On the booking, tap Create beside Quote, then ＋ From the booking. Zarn suggests the lines: shoot days, crew, equipment and deliverables. ＋ From the price list adds your own, and “Start blank” begins without any.',
    'Change whatever you like: the words, the quantities, the prices. A discount is a line with a minus price. Zarn works out the tax and the total, and fills in until when the quote is valid.',
  ],
  [
    'Sending it, and what happens next',
    'You can print the quote, save it as a PDF, email it, share it, save it as a web page or copy its text. The email is addressed to the booking’s contacts, if they have an address. 🔗 Link for the client makes a link that holds the whole quote. Nothing is stored online, but anyone who has the link can read it.',
    'Then tap “Mark as sent”, because Zarn can’t tell whether you did. When the client says yes, tap ✅ Accepted. If it is a no, choose Declined under ✏️ Edit.',
  ],
  [
    'From quote to invoice',
    'On the same page, switch from Quote to Invoice. ＋ From the quote takes over its lines, ＋ From hours logged uses the hours you clocked, and ＋ From the booking suggests lines afresh. If the client has paid a deposit, enter it in the form under “Already paid / deposit”.',
    'Send the invoice as you sent the quote, and tap “Mark as sent”. From then on it counts as unpaid, and after its due date as overdue.',
  ],
  [
    'Getting paid',
    'Every way to pay that has a link becomes a Pay button on the invoice, with the balance and the invoice number filled in where the service allows it. Bank details with an IBAN get a QR code for banking apps. Anything else is printed in your own words. The client’s link shows the same.',
    'When money arrives, tap 💳 Record a payment. It can be a part: the page then shows the balance. The last payment marks the invoice as paid. If it came all at once, ✅ Paid in full is quicker.',
  ],
  [
    'Late payers',
    'An overdue invoice is marked on its booking and in the Money overview, and Zarn reminds you when you open it. ⏰ Send a reminder writes a polite email with the balance and the client’s link. If you have agreed on a later date, change Due under ✏️ Edit.',
  ],
  [
    'The overview, and the accountant',
    '💰 Money, on the Bookings page, adds up what is unpaid, overdue, quoted and paid this year, and lists every booking with a quote or an invoice. “Invoices (CSV) for the accountant” saves all invoices as a spreadsheet.',
  ],
];
