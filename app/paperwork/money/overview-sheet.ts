/** The "Money" sheet: what is owed, quoted and paid, and every booking that has a quote or an invoice. */
import { firstBooking } from '../../bookings/form/open';
import { fmtShort, todayISO } from '../../core/base/dates';
import { h, type Child } from '../../core/base/element';
import { db, subscribe } from '../../core/store/database';
import type { Booking } from '../../core/store/model';
import { activeBookings, byDate, endOf } from '../../core/store/queries';
import { blockCard, rowButton, rowList } from '../../core/ui/block';
import { button, empty, pill, stats } from '../../core/ui/components';
import { facts } from '../../core/ui/facts';
import { guarded } from '../../core/ui/guarded';
import { oneAtATime } from '../../core/ui/load';
import { toast } from '../../core/ui/messages';
import { onNewDay } from '../../core/ui/new-day';
import { selfDrawn } from '../../core/ui/redraw';
import { saveOrShare } from '../../core/ui/save-or-share';
import { sheet, sheetFoot } from '../../core/ui/sheet';
import { billedName } from './client-copy';
import { fmtMoney, isOverdue, statusOf, totals } from './figures';
import './money.css';
import { invoicesCsv, moneySums } from './overview';

/** @param onOpen is called with the chosen booking, after the sheet has closed */
export function openMoney(onOpen: (booking: Booking) => void): void {
  let redraw: () => void;
  const body = selfDrawn(h('div', { class: 'stack money-overview' }), draw => {
    redraw = draw;
    return content(
      booking => {
        close();
        onOpen(booking);
      },
      () => close(),
    );
  });
  // Invoices become overdue at midnight.
  const stops = [subscribe(reason => reason !== 'status' && redraw()), onNewDay(() => redraw())];
  const { close } = sheet('Money', body, { onClose: () => stops.forEach(stop => stop()) });
}

/** The tutorial's practice job is listed, but its money isn't real. */
const counted = (): Booking[] => db.bookings.filter(({ practice }) => !practice);

function content(choose: (booking: Booking) => void, close: () => void): Child {
  const listed = db.bookings.filter(({ quote, invoice }) => quote || invoice).sort((a, b) => byDate(b, a));
  const today = todayISO();
  const active = activeBookings().sort(byDate);
  const next = active.find(booking => endOf(booking) >= today) ?? active.at(-1);
  return [
    guarded('Money', sumTiles),
    listed.length
      ? blockCard(
          rowList(
            listed.map(booking =>
              guarded(booking.title, () => bookingRow(booking, choose), { open: () => choose(booking) }),
            ),
          ),
        )
      : empty(
          'No quotes or invoices yet. Open a booking and create one under Money.',
          next ? button(`Open “${next.title ?? ''}”`, () => choose(next)) : firstBooking(close),
        ),
    counted().some(({ invoice }) => invoice) &&
      sheetFoot(button('⬇ Invoices (CSV) for the accountant', exportInvoices)),
  ];
}

function sumTiles(): HTMLElement {
  const year = todayISO().slice(0, 4);
  const { unpaid, overdue, quoted, paid } = moneySums(counted(), year);
  const tiles = stats(
    [fmtMoney(unpaid), 'invoiced, unpaid'],
    [fmtMoney(overdue), 'overdue'],
    [fmtMoney(quoted), 'quoted, awaiting'],
    [fmtMoney(paid), `paid in ${year}`],
  );
  if (overdue) tiles.children[1]?.classList.add('bad');
  return tiles;
}

const bookingRow = (booking: Booking, choose: (booking: Booking) => void): HTMLElement =>
  rowButton(
    `money:${booking.id}`,
    () => choose(booking),
    h('b', null, booking.title),
    h(
      'span',
      { class: 'muted' },
      facts(billedName(booking), fmtShort(booking.date), booking.practice && 'practice, not counted'),
    ),
    h('span', { class: 'money-pills' }, quotePill(booking), ' ', invoicePill(booking)),
  );

function quotePill({ quote }: Booking): Child {
  if (!quote) return null;
  const status = statusOf(quote);
  return pill(
    `Q ${status} ${fmtMoney(totals(quote, 'quote').total)}`,
    status === 'Accepted' ? 'ok' : status === 'Declined' ? 'danger' : 'pending',
  );
}

function invoicePill(booking: Booking): Child {
  if (!booking.invoice) return null;
  const status = isOverdue(booking) ? 'Overdue' : statusOf(booking.invoice);
  const { total, received } = totals(booking.invoice);
  return pill(
    `Inv ${status}${status !== 'Paid' && received > 0 ? ' (part paid)' : ''} ${fmtMoney(total)}`,
    status === 'Paid' ? 'ok' : status === 'Overdue' ? 'danger' : 'pending',
  );
}

const exportInvoices = oneAtATime(async () => {
  if (await saveOrShare(invoicesCsv(counted()), `zarn-invoices-${todayISO()}.csv`, 'text/csv'))
    toast('Invoices exported');
});
