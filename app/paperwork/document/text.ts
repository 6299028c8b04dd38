/*
 * Builds the text as a list of lines and joins them once at the end. A single `calc` result
 * supplies the amounts, so rows, tax and balance agree. Parties, rows and subtotal are always
 * there, and the later steps append a section only if it applies, with an empty string before it
 * as a blank line.
 */
import { fmtDate } from '../../core/base/dates';
import { joinWithDots } from '../../core/base/text';
import { calc, isPaid, isVoid } from './calc';
import { deadline, howToPayLines, moneyOf, taxCaption, unitPrice, VOID_NOTICE } from './content';
import { DEVICE_FORMATS } from './format';
import { KINDS, type Snapshot } from './snapshot';

/** A quote or invoice as plain text, for the clipboard, the share sheet and e-mail. */
export function docText(doc: Snapshot): string {
  const money = moneyOf(doc);
  const { lines, subtotal, rate, tax, total, paid, balance } = calc(doc);
  const text = [
    `${KINDS[doc.kind].label.toUpperCase()} ${doc.number ?? ''} — ${doc.title ?? ''}`,
    `From: ${(doc.from ?? []).join(' · ')}`,
    `To: ${(doc.to ?? []).join(', ')}`,
    joinWithDots(`Date: ${fmtDate(doc.date)}`, deadline(doc, DEVICE_FORMATS, ': ')),
    '',
    ...lines.map(
      ({ desc = '', qty = '', unit = '', price, amount }) =>
        `${desc}  ${qty} ${unit} × ${unitPrice(doc, price)} = ${money(amount)}`,
    ),
    '',
    `Subtotal: ${money(subtotal)}`,
  ];
  if (rate > 0) text.push(`${taxCaption(doc, rate)}: ${money(tax)}`);
  text.push(`Total: ${money(total)}`);
  // A void invoice still says what was paid but shows no balance, because nothing is to be paid on
  // it.
  if (doc.kind === 'invoice' && paid > 0)
    text.push(joinWithDots(`Paid so far: ${money(paid)}`, !isVoid(doc) && `Balance due: ${money(balance)}`));
  if (isVoid(doc)) text.push('', VOID_NOTICE);
  if (doc.notes) text.push('', doc.notes);
  if (isPaid(doc)) text.push('', 'Paid, thank you.');
  const howToPay = howToPayLines(doc);
  if (howToPay.length) text.push('', 'How to pay:', ...howToPay);
  return text.join('\n');
}
