/** A booking's Money page: its quote or invoice as the client will see it, and everything that can be done with it. */
import type { Navigate } from '../../bookings/navigation';
import { fmtShort, ymd } from '../../core/base/dates';
import { h, type Child } from '../../core/base/element';
import { capitalise } from '../../core/base/text';
import type { Booking } from '../../core/store/model';
import { backBtn, button, tabs } from '../../core/ui/components';
import { settingsLink } from '../../core/ui/place-link';
import { toolsRow } from '../../core/ui/control-rows';
import { facts } from '../../core/ui/facts';
import { guardDoubleTap } from '../../core/ui/tap-guard';
import { KINDS, type MoneyKind } from '../document/snapshot';
import '../paper.css';
import { moneyGuide } from '../slots';
import { addFromPriceList, addSuggested } from './add-lines';
import { billing } from './billing';
import { billedName } from './client-copy';
import { openShareSheet } from './client-link';
import { docOf, fmtMoney, isOverdue, MONEY_KINDS, statusOf, totals, type Doc } from './figures';
import { editMoney } from './form';
import './money.css';
import './page.css';
import { paidOn } from './paid';
import { paymentList, recordPayment } from './payments';
import { setDocStatus } from './save';
import { reminderButton, renderMoneyDoc, sendRow } from './send';
import type { LineSource } from './suggest';
import { moneyWarnings } from './warnings';

export function moneyPage(booking: Booking, kind: MoneyKind, go: Navigate): HTMLElement {
  const doc = docOf(booking, kind);
  return h(
    'div',
    { class: 'cs-page money-page view' },
    h(
      'div',
      { class: 'page-head' },
      backBtn('Booking', () => go({ view: 'booking', id: booking.id })),
      tabs(
        'Quote or invoice',
        MONEY_KINDS.map(tab => [tab, KINDS[tab].label + (booking[tab] ? ' ✓' : '')]),
        kind,
        kind => go({ kind }),
      ),
    ),
    h(
      'div',
      null,
      h('h1', null, KINDS[kind].label),
      h('p', { class: 'muted' }, facts(booking.title, billedName(booking))),
    ),
    doc ? withDocument(booking, kind, doc) : waysToStart(booking, kind),
  );
}

function withDocument(booking: Booking, kind: MoneyKind, doc: Doc): Child {
  const isInvoice = kind === 'invoice';
  const status = statusLine(booking, kind, doc);
  const rows = [
    toolsRow(
      // The row remembers its scroll position by this name. Another document's row must start at Edit.
      `Change ${kind} ${doc.number ?? ''}`,
      button('✏️ Edit', () => editMoney(booking, kind), '', { 'data-fk': 'm-edit' }),
      statusButton(booking, kind, doc, status),
      linesButton('＋ Lines from the booking', booking, kind, 'booking'),
      pricesButton(booking, kind),
      isInvoice && !!booking.quote && linesButton('＋ Lines from the quote', booking, kind, 'quote'),
      isInvoice && linesButton('＋ Lines from hours logged', booking, kind, 'hours'),
    ),
    sendRow(booking, kind),
  ];
  for (const row of rows) row.classList.add('actions');
  return [
    status,
    moneyWarnings(booking, kind),
    rows,
    payActions(booking, kind, doc),
    isInvoice && paymentList(booking),
    h('div', { class: 'cs-paper' }, renderMoneyDoc(booking, kind)),
  ];
}

/**
 * A button that adds suggested lines. "From the booking" on the empty page and "Lines from the booking" on a saved
 * document share a focus key, so the focus moves to the second when the first save removes the first.
 */
const linesButton = (
  label: string,
  booking: Booking,
  kind: MoneyKind,
  source: LineSource,
  look = '',
): HTMLElement =>
  // New lines can bring a warning above this button. Its link to Settings would then take the second tap.
  guardDoubleTap(
    button(label, () => addSuggested(booking, kind, source), look, { 'data-fk': `m-lines:${source}` }),
  );

const pricesButton = (booking: Booking, kind: MoneyKind): HTMLElement =>
  button('＋ From the price list', () => addFromPriceList(booking, kind), '', { 'data-fk': 'm-prices' });

function statusLine(booking: Booking, kind: MoneyKind, doc: Doc): HTMLElement {
  const isInvoice = kind === 'invoice';
  const status = statusOf(doc);
  const overdue = isInvoice && isOverdue(booking);
  const { total, received, paid, balance } = totals(doc, kind);
  const good = status === 'Paid' || status === 'Accepted';
  const dates = [
    !!doc.sentAt && `sent ${fmtShort(ymd(doc.sentAt))}`,
    !!doc.paidAt && `paid ${fmtShort(paidOn(doc))}`,
  ];
  // "Sent Sun 27 Dec", rather than "Sent" and "sent Sun 27 Dec".
  const dated = dates.find(date => date && date.startsWith(`${status.toLowerCase()} `));
  return h(
    'p',
    {
      class: 'status-line',
      tabIndex: -1,
      'data-fk': 'm-status',
      'data-state': good ? 'synced' : overdue || status === 'Declined' ? 'error' : '',
    },
    facts(
      dated ? capitalise(dated) : status,
      overdue && 'overdue',
      isInvoice && status !== 'Paid' && received > 0 && 'part paid',
      fmtMoney(total),
      isInvoice && paid > 0 && balance > 0 && `balance ${fmtMoney(balance)}`,
      ...dates.filter(date => date !== dated),
    ),
  );
}

/** The step forward from the document's status, if there is one. The form offers every status. */
function statusButton(booking: Booking, kind: MoneyKind, doc: Doc, statusLine: HTMLElement): Child {
  const step = (label: string, next: string): HTMLElement =>
    // The next step's button takes this one's place, so a double tap would mark an unpaid invoice as paid.
    guardDoubleTap(
      button(label, () => {
        // This button is about to go. The re-render keeps the focus on the line that shows the result.
        statusLine.focus({ preventScroll: true });
        setDocStatus(booking.id, kind, next);
      }),
    );
  if (statusOf(doc) === 'Draft') return step('Mark as sent', 'Sent');
  if (doc.status !== 'Sent') return null;
  return kind === 'quote' ? step('✅ Accepted', 'Accepted') : step('✅ Paid in full', 'Paid');
}

function payActions(booking: Booking, kind: MoneyKind, doc: Doc): HTMLElement {
  const open = kind === 'invoice' && totals(doc).balance > 0;
  const awaited = open && doc.status === 'Sent';
  return h(
    'div',
    { class: 'actions pay-actions' },
    button('🔗 Link for the client', () => openShareSheet(booking, kind), awaited ? '' : 'primary', {
      'data-fk': 'm-link',
    }),
    open &&
      button('💳 Record a payment', () => recordPayment(booking), awaited ? 'primary' : '', {
        'data-fk': 'm-payment',
      }),
    awaited && reminderButton(booking),
  );
}

function waysToStart(booking: Booking, kind: MoneyKind): HTMLElement {
  const isInvoice = kind === 'invoice';
  const fromQuote = isInvoice && !!booking.quote;
  return h(
    'div',
    { class: 'stack money-start' },
    h(
      'p',
      null,
      isInvoice
        ? 'No invoice yet. Start from the quote, from the hours logged on the shoot, or from the booking.'
        : 'No quote yet. Start from the booking and Zarn suggests the lines: shoot days at your day rate, each crew member at their day or hourly rate, the kit, and the deliverables. Edit anything, then send it.',
    ),
    h(
      'div',
      { class: 'actions' },
      linesButton('＋ From the booking', booking, kind, 'booking', fromQuote ? '' : 'primary'),
      fromQuote && linesButton('＋ From the quote', booking, kind, 'quote', 'primary'),
      isInvoice && linesButton('＋ From hours logged', booking, kind, 'hours'),
      pricesButton(booking, kind),
      button('Start blank', () => editMoney(booking, kind), '', { 'data-fk': 'm-edit' }),
    ),
    moneyGuide
      .entries()
      .map(open => h('div', { class: 'quiet' }, button('🎓 New to quoting? Start here', open, 'ghost'))),
    !billing().dayRate &&
      h(
        'p',
        { class: 'hint' },
        'Tip: set your day, hour and kit rates under ',
        settingsLink('Quotes & invoices'),
        ', and each person’s day or hourly rate on the Crew page, and the suggested lines come priced.',
      ),
  );
}
