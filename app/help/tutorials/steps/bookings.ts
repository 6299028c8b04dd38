/** The tutorials of the Bookings section: the month, a day, a booking's page and its tools. */
import { openWork } from '../hooks';
import { T } from '../tutorial';

/**
 * A fixed list, since nothing in it depends on the user's records. openTutorial adds the buttons
 * to the other tutorials when the first card is shown, so whichever card stands first carries
 * them. “Next up” names two selectors, for a calendar with shoots coming up and for one without.
 * Its h2 + .list matches only a list directly after a heading, so an element put between the two
 * would break the match.
 */
export const bookingsSteps = [
  T(
    'Your calendar',
    'Your bookings on their days. A shoot of several days fills them all, and edit days have their own colour. Tap a day to see what is on.',
    '.bk-month .cal-panel',
    '.bk-month .cal',
  ),
  T('Month to month', '‹ and › turn the month, and Today brings you back.', '.bk-month .cal-nav'),
  T(
    'New bookings',
    '+ New starts a booking. 📐 From template fills in the times, crew and equipment of a job you do often.',
    '.bk-month .page-head .actions',
    '.bk-month .page-head',
  ),
  T(
    'Tools for all your shoots',
    'Pipeline has every project by stage. Call sheets and Money list theirs across all bookings, Hours & statistics adds up your time, and Calendar & email sends bookings to your calendar.',
    '.bk-month .bk-tiles',
    '.bk-month .subactions',
  ),
  T(
    'Add from a link',
    'Did someone share a booking with you? Paste its link or scan its code, and look at it before you add it. Add it again after a change, and your copy is updated.',
    '.bk-month .bk-add-link',
  ),
  T(
    'Next up',
    'Your next few shoots. Tap one to open it, or press and hold to delete it.',
    '.bk-month h2 + .list',
    '.bk-month .empty',
  ),
];

/**
 * These selectors name no page around them, unlike the .bk-month ones above, and .cal-nav occurs
 * in both lists. They therefore rely on the day being the view on screen, which reach sees to for
 * the key day by opening today. The last card covers a day with bookings and one without. The 16
 * days of the forecast are plain text here, so a change to that limit has to be made in this card
 * too.
 */
export const daySteps = [
  T(
    'The day',
    '‹ and › go to the day before and after. Calendar, above, goes back to the month.',
    '.cal-nav',
  ),
  T(
    'Sun and weather',
    'Sunrise, sunset and golden hour at your saved location. Within 16 days, the forecast is here too.',
    '.sunline',
    '.wxline',
  ),
  T(
    'Bookings that day',
    'Tap a booking to open it, or press and hold to delete it. + New adds another one on this day.',
    '.list',
    '.empty',
  ),
];

/**
 * Most cards point at a part of the booking's page by its id, so renaming one there means renaming
 * it here. The cards Stages, Checklist, Budget and Money explain what the summary line of #bk-work
 * opens, so they come right after the card about that line. Each of the four passes openWork
 * itself and doesn't rely on the card before it. The text also states rules of the page, such as
 * eight stages, the first five people and two drives before a card is cleared, and must change
 * with them.
 */
export const bookingSteps = [
  T(
    'The booking',
    'What, when, for whom and where. Put it in your calendar, or share or email it. Edit, above, changes it and plans edit days. To delete the booking, press and hold this card.',
    '.bk-detail .card.hero',
  ),
  T(
    'Call sheet, stripboard and crew link',
    'The call sheet is for the shoot day, and the stripboard for the order of the scenes. 👥 Share with crew makes a read-only page for your crew, without any prices.',
    '.bk-detail .bk-tools',
  ),
  T(
    'Hours',
    'Start the clock when you begin and stop it when you wrap. ☕ Break times your breaks, and overtime is worked out for you. While the clock runs, a strip on every page has the same buttons.',
    '#bk-hours',
  ),
  T(
    'Templates',
    '📐 Save as template keeps this job’s set-up for the next one. ↻ Apply template items adds what this booking still lacks from its own template.',
    '.bk-detail .bk-tools-more',
  ),
  T(
    'Weather and sun',
    'The forecast for the first shoot day, and the sun’s times at the venue.',
    '.bk-detail .wx-card',
  ),
  T(
    'Workflow, budget, quote and invoice',
    'Progress and money, in one place. This line sums them up. Tap it to open them.',
    '#bk-work > summary',
  ),
  T(
    'Stages',
    'A project goes through eight stages, from Enquiry to Archived. Tap one to move the project there. The checklist below belongs to the current stage.',
    '.bk-detail .stage-strip',
    { before: openWork },
  ),
  T(
    'The checklist',
    'Tick what is done, use Check all, or add your own lines. → opens the tool that a line is about. With everything ticked, a button moves the project on. At the very end, Zarn offers to archive it.',
    '.bk-detail .checklist',
    { before: openWork },
  ),
  T(
    'Budget',
    'What the job will cost you, by category. ↻ Fill from booking adds the crew, rentals and licences. Once there is a quote, you see what is left for you. Nobody else sees the budget.',
    '#bk-budget',
    { before: openWork },
  ),
  T(
    'Money',
    'The quote and the invoice, each with its state and total. Create starts one, and Open goes to it.',
    '#bk-money',
    { before: openWork },
  ),
  T(
    'Venue',
    'The venue’s rules, access and map. A warning appears if it restricts something you are taking.',
    '#bk-venue',
  ),
  T(
    'People',
    'The client’s contacts, your crew, and people hired for this job. Ask them by text or email, note who has confirmed, and give each a call time. Long lists show the first five.',
    '#bk-people',
  ),
  T(
    'Stripboard & shot list',
    'How far the stripboard is, and the shots to tick off on the day. Importing a shot list adds its scenes to the board too.',
    '#bk-shots',
  ),
  T(
    'Equipment',
    'What you are taking, by category, with a warning if another job needs it too. Add what you rent, or keep the whole set with + Save as kit.',
    '#bk-kit',
  ),
  T(
    'Media & backups',
    'One row for each memory card. Tick each copy as you make it: drive 1, drive 2, offsite, verified. A card can only be ticked as cleared once it is on two drives.',
    '#bk-media',
  ),
  T(
    'Deliverables',
    'What the client gets, with its status and a link for review. Due dates also go to your calendar.',
    '#bk-deliverables',
  ),
  T(
    'Licences',
    'The music and stock you licensed for this project, with its licence number.',
    '#bk-licences',
  ),
];

/**
 * The cards go from the board as a whole to its tools, then to single strips and days. The text
 * about shooting days opens with “This ends a day”, which makes sense only while the card points
 * at .sb-break. The classes .sb-tools and .sb-tools2 are two separate rows: the first has the
 * buttons that add scenes, the second has Print, and a class selector for one doesn't match the
 * other.
 */
export const stripsSteps = [
  T(
    'The stripboard',
    'One strip for each scene, in shooting order. It has the scene’s number, set, action and cast, and its length in eighths of a page.',
    '.sb-page .sb-board',
  ),
  T(
    'The shot list',
    'The booking’s shots, by scene. Tick them off on the day, here or on the booking’s page.',
    '#sb-shots',
  ),
  T(
    'Scenes from the script',
    '📄 Scenes from a script turns each scene of your script into a strip. + Scene adds one by hand, + Banner a note such as lunch, and + Day a shooting day.',
    '.sb-page .sb-tools',
  ),
  T(
    'Colours',
    'A strip’s colour says whether the scene is inside or outside, by day or by night.',
    '.sb-page .sb-legend',
  ),
  T(
    'Move strips',
    'Drag a strip by its handle, or use the up and down arrow keys on it. Tap the handle for more ways to move it, and the strip itself to edit the scene.',
    '.sb-page .sb-handle',
  ),
  T(
    'Shooting days',
    'This ends a day and adds up its pages. Scenes below the last day are not scheduled yet. ⚖ shares the scenes out evenly over the days, and ↕ groups the unscheduled ones by location.',
    '.sb-page .sb-break',
  ),
  T(
    'Print and share',
    '🖨 Print makes the schedule. The call sheet and the crew’s page have each day’s scenes too.',
    '.sb-page .sb-tools2',
  ),
];

/**
 * The .cs-page in front of each selector matters: .status-line, .tools-row and .cs-paper are also
 * used under .money-page, and .wxline on the day's page. The first card points at the whole head
 * of the page because it explains both Edit and the way back to the booking. The label ✎ Edit
 * sheet is quoted there and again in the last card, so a new label has to be changed in both.
 */
export const callsheetSteps = [
  T(
    'Edit the sheet',
    '✎ Edit sheet lets you type right on the sheet, and ✓ Done saves a new version. ‹ Booking goes back.',
    '.cs-page .page-head',
  ),
  T(
    'State',
    'A draft, sent, or changed since it was sent, and its version. Sending the sheet from here marks it as sent. If you hand it over yourself, tap Mark as sent.',
    '.cs-page .status-line',
  ),
  T(
    'Send it',
    'Print the sheet, save it as a PDF or a web page, email it to the crew, share it, or copy it as text.',
    '.cs-page .tools-row',
  ),
  T('Forecast', 'The weather for the shoot day. Add to call sheet puts it on the sheet.', '.cs-page .wxline'),
  T(
    'The sheet',
    'Zarn fills it in from the booking: times, venue, crew, equipment and sun. The schedule, the emergency contact and your instructions are added with ✎ Edit sheet.',
    '.cs-page .cs-paper',
  ),
];

/**
 * One list serves both the quote and the invoice, so the texts speak of both. For the money view,
 * reach prefers a booking that has either, but falls back to one with neither rather than make a
 * document. “Start one” is the card for that case, while the cards on state, sending and the
 * document itself suit a booking that has one. In “Send it”, .actions ~ .actions matches only a
 * row of buttons that follows another among the same siblings, so the first row is passed over.
 * Reordering those rows changes what the card points at.
 */
export const moneySteps = [
  T(
    'Quote or invoice',
    'A booking has one quote and one invoice. Switch between them here. ✓ marks what you have made.',
    '.money-page .seg',
  ),
  T(
    'State and total',
    'A draft, sent, accepted or paid, and the total. An unpaid invoice also tells you when it is overdue.',
    '.money-page .status-line',
  ),
  T(
    'Build it',
    '✏️ Edit changes the lines. The + buttons add more, from the booking, your price list, the quote or the hours you logged. Marking it as sent, accepted or paid also ticks the project’s checklist.',
    '.money-page .tools-row',
  ),
  T(
    'Send it',
    'Print it, save it as a PDF or a web page, share it or copy it as text. ✉ Email writes to the client’s contacts on the booking.',
    '.money-page .actions ~ .actions',
  ),
  T(
    'Get paid',
    '🔗 Link for the client opens it on any phone, and an invoice there can have Pay buttons. Settings → Work & billing → Quotes & invoices has your ways to be paid. You also record payments and send reminders here.',
    '.money-page .pay-actions',
  ),
  T(
    'The document',
    'What the client sees. Your details come from your profile, the client’s from the booking, and the ways to pay from Settings.',
    '.money-page .cs-paper',
  ),
  T(
    'Start one',
    'Start from the booking, and Zarn suggests the lines. You can also pick them from your price list or start blank. An invoice can start from the quote, or from the hours you logged.',
    '.money-page .stack .actions',
  ),
];
