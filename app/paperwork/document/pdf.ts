/** A quote or invoice as input for the PDF writer. The writer itself isn't imported, so callers can load it lazily. */
import { withLatinDigits } from '../../core/base/text';
import type { PdfBlock, PdfDocument } from '../../formats/pdf/make';
import { isPaid, isVoid } from './calc';
import {
  COLUMNS,
  deadline,
  docName,
  docTitle,
  howToPayLines,
  lineRows,
  notesHeading,
  NUMERIC_COLUMNS,
  payButtons,
  shownStatus,
  totalRows,
  VOID_NOTICE,
} from './content';
import { latinFormats } from './format';
import type { Snapshot } from './snapshot';

export const pdfDocument = (doc: Snapshot): PdfDocument => ({
  title: docTitle(doc),
  blocks: pdfBlocks(doc),
  footer: [...(doc.from ?? []), 'Made with Zarn'].join(' · '),
});

export function pdfBlocks(doc: Snapshot): PdfBlock[] {
  const formats = latinFormats();
  const facts = [formats.date(doc.date), deadline(doc, formats), shownStatus(doc)];
  // The PDF fonts have no arrow, and the fallback ">" reads badly between two dates.
  const when = withLatinDigits(doc.when ?? '').replace('→', '–');
  const howToPay = howToPayLines(doc);
  // Add explicit links: PDF viewers detect URLs in text, but cut them at a line break, which can change the amount.
  const links = payButtons(doc).map(({ href }) => href);
  return [
    { type: 'title', text: docName(doc) },
    { type: 'subtitle', text: facts.filter(Boolean).join('   ·   ') },
    ...(isVoid(doc) ? [{ type: 'text', text: VOID_NOTICE, bold: true } as const] : []),
    ...section('From', (doc.from ?? []).join('\n')),
    ...section('To', (doc.to ?? []).join('\n') || '—'),
    ...section(doc.title ?? '', when, { gray: 0.4 }),
    { type: 'space' },
    {
      type: 'table',
      head: COLUMNS,
      rows: lineRows(doc, formats),
      widths: [0.46, 0.1, 0.12, 0.16, 0.16],
      numeric: NUMERIC_COLUMNS,
    },
    ...totalRows(doc, formats).map(({ caption, value, total }): PdfBlock => ({
      type: 'kv',
      k: caption,
      v: value,
      figure: total ? 'total' : 'plain',
    })),
    ...(doc.notes ? section(notesHeading(doc), doc.notes) : []),
    ...(isPaid(doc) ? section('Payment', 'Paid, thank you.', { bold: true }) : []),
    ...(howToPay.length ? section('How to pay', howToPay.join('\n'), { links }) : []),
  ];
}

const section = (
  heading: string,
  text: string,
  style?: { bold?: boolean; gray?: number; links?: string[] },
): PdfBlock[] => [{ type: 'space' }, { type: 'heading', text: heading }, { type: 'text', text, ...style }];
