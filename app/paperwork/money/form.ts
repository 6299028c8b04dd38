/** The form that creates or edits a quote or an invoice. */
import { addDays, daysBetween, todayISO } from '../../core/base/dates';
import { uid } from '../../core/base/text';
import { byId } from '../../core/store/database';
import { draftOf, type Booking, type MoneyDocument } from '../../core/store/model';
import { applyEdits } from '../../core/store/overlay';
import { currency } from '../../core/store/queries';
import type { Field } from '../../core/ui/form/field';
import { openForm } from '../../core/ui/form/form';
import { toast } from '../../core/ui/messages';
import { KINDS, type MoneyKind } from '../document/snapshot';
import { billing, daysToPay } from './billing';
import { docOf, fmtMoney, isTypedNumber, totals } from './figures';
import { nextNumber, otherWithNumber } from './numbers';
import { deleteDoc, saveDoc, storedBooking, withArithmetic } from './save';
import { mergeSuggested } from './suggest';
import { isStandardTerms, standardTerms } from './terms';

/** @param preset values that replace the stored or default ones, such as suggested lines */
export function editMoney(booking: Booking, kind: MoneyKind, preset: MoneyDocument = {}): void {
  const { id } = booking;
  const opened = draftOf(docOf(byId('bookings', id), kind)) ?? undefined;
  const start = opened ?? newDocument(kind);

  function save(typed: MoneyDocument, lay: (doc: MoneyDocument) => MoneyDocument): false | void {
    const now = storedBooking(id);
    if (!now) return false;
    const stored = docOf(now, kind);
    // Another window or device created or deleted the document meanwhile. Saving blindly would undo that, so the user
    // gets the form again with what they typed.
    if (opened && !stored) {
      toast(`That ${kind} was deleted meanwhile. Save again to keep it.`);
      return editMoney(now, kind, typed);
    }
    if (!opened && stored) {
      toast(`This booking got its ${kind} meanwhile. Your lines were added: check it and save again.`);
      const { lines } = mergeSuggested(stored.lines, withNewLines(typed).lines ?? [], 'quote');
      return editMoney(now, kind, { lines });
    }
    const doc = stored ? lay(applyEdits<MoneyDocument>(draftOf(stored), start, preset)) : typed;
    // Another window may have used the proposed number since the form opened.
    const taken = !stored && doc.number === start.number && otherWithNumber(id, kind, doc.number);
    if (
      saveDoc(id, kind, {
        ...withTermsToMatch(withNewLines(doc)),
        ...(taken && { number: nextNumber(kind) }),
      })
    )
      toast(`${KINDS[kind].label} saved`);
  }

  openForm<MoneyDocument>({
    title: `${opened ? 'Edit' : 'New'} ${kind}`,
    className: 'money-form',
    fields: fields(kind),
    values: { ...start, ...preset },
    notes({ number }) {
      const other = otherWithNumber(id, kind, number);
      return new Map(other ? [['number', `“${other.title ?? ''}” already has this number.`]] : []);
    },
    summary(typed) {
      const { total } = totals(withArithmetic(withNewLines(typed), opened), kind);
      return `Total ${fmtMoney(total)}`;
    },
    onSave: save,
    onDelete: opened && (() => deleteDoc(id, kind)),
  });
}

export function newDocument(kind: MoneyKind): MoneyDocument {
  const settings = billing();
  const { taxRate, taxLabel, terms, validDays } = settings;
  const date = todayISO();
  const common = {
    number: nextNumber(kind),
    date,
    lines: [],
    taxRate,
    taxLabel,
    status: 'Draft',
    deposit: '',
  };
  if (kind === 'quote')
    return { ...common, notes: '', until: addDays(date, Number(validDays) > 0 ? Number(validDays) : 30) };
  return { ...common, notes: terms, due: addDays(date, daysToPay(settings)) };
}

/** Gives each newly added line an id. If it has a price but no quantity, it gets quantity 1 so that it is charged. */
const withNewLines = (doc: MoneyDocument): MoneyDocument => ({
  ...doc,
  lines: doc.lines?.map(line =>
    line.id
      ? line
      : { ...line, id: uid(), ...(isTypedNumber(line.price) && !isTypedNumber(line.qty) && { qty: 1 }) },
  ),
});

/** An invoice due in 30 days must not ask for "payment within 14 days". */
function withTermsToMatch(doc: MoneyDocument): MoneyDocument {
  const days = doc.date && doc.due ? daysBetween(doc.date, doc.due) : -1;
  return days >= 0 && isStandardTerms(doc.notes) ? { ...doc, notes: standardTerms(days) } : doc;
}

function fields(kind: MoneyKind): (Field<keyof MoneyDocument> | false)[] {
  const { label, dateKey, dateLabel, statuses } = KINDS[kind];
  const isInvoice = kind === 'invoice';
  return [
    { key: 'number', label: `${label} number`, required: true, wide: true },
    { key: 'date', label: 'Date', type: 'date', required: true, half: true },
    { key: dateKey, label: dateLabel, type: 'date', half: true },
    {
      key: 'lines',
      label: 'Lines',
      type: 'rows',
      hint: 'Quantity × price per line. Units are free text: day, hour, each…',
      columns: [
        { key: 'desc', label: 'Description' },
        { key: 'qty', label: 'Qty', type: 'number' },
        { key: 'unit', label: 'Unit', captioned: true },
        // A discount is a line with a negative price.
        { key: 'price', label: `Price (${currency().trim()})`, type: 'number', signed: true },
      ],
    },
    {
      key: 'taxLabel',
      label: 'Tax name',
      placeholder: billing().taxLabel || 'VAT, GST, Sales tax…',
      hint: `Printed on this ${kind} beside the rate.`,
      half: true,
    },
    {
      key: 'taxRate',
      label: 'Tax rate (%)',
      type: 'number',
      min: 0,
      step: 'any',
      hint: '0 if you don’t charge it.',
      half: true,
    },
    isInvoice && { key: 'deposit', label: 'Already paid / deposit', type: 'number', min: 0, step: 'any' },
    { key: 'status', label: 'Status', type: 'select', options: statuses },
    {
      key: 'notes',
      label: isInvoice ? 'Payment terms / notes' : 'What is included / notes',
      type: 'textarea',
    },
  ];
}
