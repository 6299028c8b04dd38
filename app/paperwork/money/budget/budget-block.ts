/** The budget on the booking's page. */
import type { WorkBlock } from '../../../bookings/slots';
import { h, type Child } from '../../../core/base/element';
import { count } from '../../../core/base/text';
import type { Booking, BudgetLine } from '../../../core/store/model';
import { rowButton } from '../../../core/ui/block';
import { button, keepFoldOpen, kv } from '../../../core/ui/components';
import { facts } from '../../../core/ui/facts';
import { toast } from '../../../core/ui/messages';
import { saveOrShare } from '../../../core/ui/save-or-share';
import { fmtMoney, HALF_CENT } from '../figures';
import '../money.css';
import {
  budgetCsv,
  budgetTotals,
  estimateOf,
  fillBudget,
  hasActual,
  quantityText,
  type BudgetTotals,
  type Category,
} from './budget';
import './budget.css';
import { editBudgetLine } from './line-form';

/** The unfolded categories, as "booking id/category". */
const openCategories = new Set<string>();

export function budgetBlock(booking: Booking): HTMLElement {
  const sums = budgetTotals(booking);
  const hasLines = sums.lines.length > 0;
  return h(
    'section',
    { id: 'bk-budget', class: 'bk-budget work-part' },
    h('h2', null, 'Budget'),
    hasLines
      ? [
          kv(
            ['Estimate', fmtMoney(sums.est)],
            ['Spent so far', fmtMoney(sums.spent)],
            ['Still to pay', fmtMoney(sums.toPay)],
          ),
          forecastNote(sums),
          marginNote(sums),
          h(
            'div',
            null,
            sums.byCat.map(category => categoryFold(booking, category)),
          ),
        ]
      : note(
          'Plan what this job will cost you: crew, hires, travel, locations and more. Only you see it: it never goes into a quote, an invoice or a crew link.',
        ),
    h(
      'div',
      { class: 'actions quiet' },
      button('+ Add line', () => editBudgetLine(booking), 'ghost', { 'data-fk': 'budget:add' }),
      button('↻ Fill from booking', () => fill(booking), 'ghost'),
      hasLines && button('⬇ Export CSV', () => exportCsv(booking), 'ghost'),
    ),
  );
}

export const budgetWork: WorkBlock = {
  render: budgetBlock,
  summary(booking) {
    const { est } = budgetTotals(booking);
    return [est ? `Budget ${fmtMoney(est)}` : 'Budget none yet'];
  },
};

const note = (text: Child, warning = false): HTMLElement =>
  h('p', { class: warning ? 'warn small' : 'muted small' }, text);

function forecastNote({ forecast, est }: BudgetTotals): Child {
  const over = forecast - est;
  if (Math.abs(over) <= HALF_CENT) return null;
  return note(
    `Expected total cost, with the actual costs so far: ${fmtMoney(forecast)} (${fmtMoney(Math.abs(over))} ${over > 0 ? 'over' : 'under'} the estimate).`,
    over > 0,
  );
}

function marginNote({ quoted, margin }: BudgetTotals): Child {
  if (quoted === null || margin === null) return null;
  const share = quoted > 0 ? ` (${Math.round((margin * 100) / quoted)}%)` : '';
  return note(
    [
      `Quoted to the client: ${fmtMoney(quoted)} before tax. Left for you after costs: `,
      // Browsers would break the line after the minus sign.
      h('span', { class: 'fact' }, `${fmtMoney(margin)}${share}.`),
    ],
    margin < 0,
  );
}

const categoryFold = (booking: Booking, { cat, lines, est, spent }: Category): HTMLElement =>
  keepFoldOpen(
    h(
      'details',
      { class: 'twirl budget-category' },
      h(
        'summary',
        { 'data-fk': `budget:${cat}` },
        h(
          'span',
          { class: 'fold-words' },
          h('b', null, cat),
          h(
            'span',
            { class: 'muted small' },
            facts(count(lines.length, 'line'), fmtMoney(est), spent !== 0 && `spent ${fmtMoney(spent)}`),
          ),
        ),
      ),
      lines.map(line => lineRow(booking, line)),
    ),
    openCategories,
    `${booking.id}/${cat}`,
  );

function lineRow(booking: Booking, line: BudgetLine): HTMLElement {
  const estimate = estimateOf(line);
  const over = Number(line.actual) - estimate > HALF_CENT;
  return rowButton(
    `budget-line:${line.id}`,
    () => editBudgetLine(booking, line),
    h(
      'span',
      { class: 'budget-what' },
      h('span', null, line.desc),
      h('small', { class: 'muted' }, facts(`${quantityText(line)} × ${fmtMoney(line.rate)}`, line.supplier)),
    ),
    h(
      'span',
      { class: 'budget-cost' },
      h('span', null, fmtMoney(estimate)),
      hasActual(line) && h('small', { class: over ? 'over' : 'muted' }, `actual ${fmtMoney(line.actual)}`),
    ),
  );
}

function fill(booking: Booking): void {
  const added = fillBudget(booking);
  toast(added ? `${count(added, 'line')} added from the booking` : 'Nothing new to add from the booking');
}

function exportCsv(booking: Booking): Promise<boolean> {
  const name = (booking.title || 'job')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .slice(0, 40);
  return saveOrShare(budgetCsv(booking), `budget-${name}.csv`, 'text/csv');
}
