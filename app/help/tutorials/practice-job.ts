/**
 * The booking on which the quotes and invoices course works, and what the course does with it. Each step makes only what is
 * missing, so the course can be repeated, and a card can be shown again.
 */
import { viewState, openBooking, showMonth, type Navigate } from '../../bookings/navigation';
import { addDays, todayISO } from '../../core/base/dates';
import { h, type Child } from '../../core/base/element';
import { addExample, byId, db } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import type { Booking } from '../../core/store/model';
import { button } from '../../core/ui/components';
import '../../core/ui/hooks';
import { ask, toast } from '../../core/ui/messages';
import type { MoneyKind } from '../../paperwork/document/snapshot';
import type { StepContext } from '../tour/step';
import { closeSheets } from './hooks';

/** The same on every device, so that devices on which the course was taken don't end up with several. */
export const PRACTICE = 'practice-booking';
const TITLE = 'Practice job (delete when done)';
const CLIENT = {
  id: 'sample-client',
  name: 'Sam Client',
  role: 'Producer',
  phone: '',
  email: 'client@example.com',
};

const practiceJob = (): Booking | undefined =>
  byId('bookings', PRACTICE) ?? db.bookings.find(({ practice }) => practice);

/** Runs a change with the practice job as stored now, if there is one. */
function patchPractice(change: (job: Booking) => void): void {
  const job = practiceJob();
  if (job) change(job);
}

export function makePracticeJob(): Booking {
  if (!practiceJob()) addExample('bookings', newJob());
  return practiceJob() ?? newJob();
}

function newJob(): Booking {
  const today = todayISO();
  return {
    id: PRACTICE,
    practice: true,
    title: TITLE,
    client: 'Sample client',
    type: 'corporate',
    date: addDays(today, 7),
    start: '09:00',
    end: '17:00',
    status: 'Enquiry',
    address: '1 Example Street',
    stakeholders: [CLIENT],
    crew: [],
    gear: [],
    deliverables: [
      {
        id: 'sample-deliverable',
        name: 'Main film, 16:9',
        duration: '90 s',
        due: addDays(today, 30),
        status: 'Planned',
        link: '',
      },
    ],
    notes:
      'Made by the quotes and invoices walkthrough. Delete this booking when you are done: Edit, then Delete at the bottom.',
  };
}

/** Opens the practice job's page, and makes the job if there is none. */
export async function toPracticeJob(patch?: Parameters<Navigate>[0]): Promise<void> {
  await closeSheets();
  const { id } = makePracticeJob();
  await window.huvoGo?.('bookings');
  openBooking(id, patch);
}

/** Opens the practice job's quote or invoice page. */
export async function moneyView(kind: MoneyKind): Promise<void> {
  await closeSheets();
  await window.huvoGo?.('bookings');
  patchPractice(({ id }) => openBooking(id, { view: 'money', kind }));
}

const loadMoney = (): Promise<typeof import('./practice-money')> => import('./practice-money');

export async function ensurePracticeQuote(): Promise<void> {
  const { addPracticeQuote } = await loadMoney();
  patchPractice(addPracticeQuote);
}

/** Marks the quote, and shows it. The user may come back from the invoice. */
export async function quoteState(status: 'Draft' | 'Sent' | 'Accepted' | 'Declined'): Promise<void> {
  const { markPracticeQuote } = await loadMoney();
  patchPractice(job => markPracticeQuote(job, status));
  if (viewState.kind === 'invoice') await moneyView('quote');
}

export async function ensurePracticeInvoice(): Promise<void> {
  const { addPracticeInvoice } = await loadMoney();
  patchPractice(addPracticeInvoice);
}

/** Records half of the invoice as paid, unless it has a payment. */
export async function recordHalf(): Promise<void> {
  const { payHalfOfInvoice } = await loadMoney();
  patchPractice(payHalfOfInvoice);
}

/** The form on the course's last card. */
export function practiceRemover({ refresh }: StepContext): Child {
  if (!practiceJob()) return h('p', null, 'The practice job has been removed.');
  return button('🗑 Remove the practice job', async () => {
    if (await mayRemove()) patchPractice(removeJob);
    refresh();
  });
}

/** A job with another title may have become a real one. */
async function mayRemove(): Promise<boolean> {
  const { title } = practiceJob() ?? {};
  return (
    !title ||
    title === TITLE ||
    ask(`The practice job is now called “${title}”. Remove it, with its quote and invoice?`)
  );
}

function removeJob({ id }: Booking): void {
  remove('bookings', id);
  toast('Practice job removed');
  showMonth();
}
