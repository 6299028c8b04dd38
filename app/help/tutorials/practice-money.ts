/** The practice job's quote, invoice and payment. They go through the same functions as real ones. */
import { amountOf } from '../../core/base/amount';
import { addDays, todayISO } from '../../core/base/dates';
import type { Booking, MoneyLine } from '../../core/store/model';
import { r2 } from '../../paperwork/document/calc';
import { billing } from '../../paperwork/money/billing';
import { docOf, statusOf, totals } from '../../paperwork/money/figures';
import { addPayment } from '../../paperwork/money/payments';
import { saveDoc, setDocStatus } from '../../paperwork/money/save';
import { suggestLines } from '../../paperwork/money/suggest';

/** For users who have not set their rates yet. */
const EXAMPLE_DAY = 600;
const EXAMPLE_OTHER = 120;

const priced = (line: MoneyLine): MoneyLine =>
  line.price === ''
    ? { ...line, price: /shoot day/i.test(line.desc ?? '') ? EXAMPLE_DAY : EXAMPLE_OTHER }
    : line;

/** The numbers of the two documents have no digits, so the user's own numbering neither continues nor skips them. */
export function addPracticeQuote(job: Booking): void {
  if (job.quote) return;
  const { taxRate, taxLabel } = billing();
  const today = todayISO();
  saveDoc(job.id, 'quote', {
    number: 'Q-PRACTICE',
    date: today,
    until: addDays(today, 30),
    lines: suggestLines(job, 'quote').map(priced),
    taxRate: amountOf(taxRate),
    taxLabel: taxLabel.trim() || 'Tax',
    notes: 'Example quote from the walkthrough. Includes one shoot day and the edit of the main film.',
    status: 'Draft',
    deposit: '',
  });
}

export function markPracticeQuote({ id, quote }: Booking, status: string): void {
  if (quote && statusOf(quote) !== status) setDocStatus(id, 'quote', status);
}

/** Makes the invoice from the quote, and marks it as sent. */
export function addPracticeInvoice(job: Booking): void {
  const { id, quote, invoice } = job;
  if (!quote) return;
  const today = todayISO();
  if (!invoice)
    saveDoc(id, 'invoice', {
      number: 'INV-PRACTICE',
      date: today,
      due: addDays(today, 14),
      lines: suggestLines(job, 'invoice', 'quote'),
      taxRate: quote.taxRate,
      taxLabel: quote.taxLabel,
      notes: billing().terms,
      status: 'Draft',
      deposit: '',
      payments: [],
    });
  if (!invoice || statusOf(invoice) === 'Draft') setDocStatus(id, 'invoice', 'Sent');
}

export function payHalfOfInvoice(job: Booking): void {
  const invoice = docOf(job, 'invoice');
  const amount = r2(totals(invoice).total / 2);
  if (!invoice || invoice.payments?.length || amount <= 0) return;
  addPayment(job.id, { date: todayISO(), amount, method: '', note: 'Practice payment' });
}
