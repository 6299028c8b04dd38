import { uid } from '../../../core/base/text';
import { changePart } from '../../../core/store/database';
import type { Booking, BudgetLine } from '../../../core/store/model';
import type { Field } from '../../../core/ui/form/field';
import { openForm } from '../../../core/ui/form/form';
import { BUDGET_CATS, BUDGET_UNITS } from './budget';

const FIELDS: Field<keyof BudgetLine>[] = [
  { key: 'cat', label: 'Category', type: 'select', options: BUDGET_CATS },
  { key: 'desc', label: 'What it is', required: true, placeholder: 'e.g. Gaffer, van hire, location fee' },
  {
    key: 'qty',
    label: 'Quantity',
    type: 'number',
    min: 0,
    step: 'any',
    hint: 'Half days and part hours are fine, e.g. 1.5.',
    half: true,
  },
  { key: 'unit', label: 'Per', type: 'select', options: BUDGET_UNITS, half: true },
  {
    key: 'rate',
    label: 'Cost each (estimate)',
    type: 'number',
    hint: 'What it will cost you, not what you charge the client.',
  },
  {
    key: 'actual',
    label: 'Actual cost, once known',
    type: 'number',
    hint: 'The whole line, as it turned out. Leave blank until you know.',
  },
  { key: 'supplier', label: 'Paid to', placeholder: 'Person or company' },
];

export function editBudgetLine({ id }: Booking, line?: BudgetLine): void {
  openForm<BudgetLine>({
    title: line ? 'Edit budget line' : 'Add budget line',
    fields: FIELDS,
    values: line ?? { id: uid(), cat: 'Crew', qty: 1, unit: 'day' },
    onSave: (typed, lay) =>
      changePart(id, 'budget', budget => {
        const lines = budget?.lines ?? [];
        if (!line) return { ...budget, lines: [...lines, withQuantity(typed)] };
        const stored = lines.find(({ id }) => id === line.id);
        if (!stored) return false;
        return {
          ...budget,
          lines: lines.map(other => (other === stored ? withQuantity(lay(stored)) : other)),
        };
      }),
    onDelete: line && (() => removeLine(id, line)),
  });
}

const withQuantity = (line: BudgetLine): BudgetLine => (line.qty === '' ? { ...line, qty: 1 } : line);

/** Remembers the line's source, so that "Fill from booking" doesn't bring it back. */
const removeLine = (bookingId: string, { id, src }: BudgetLine): boolean =>
  changePart(bookingId, 'budget', budget => ({
    ...budget,
    lines: (budget?.lines ?? []).filter(line => line.id !== id),
    ...(src && { skip: [...new Set([...(budget?.skip ?? []), src])] }),
  }));
