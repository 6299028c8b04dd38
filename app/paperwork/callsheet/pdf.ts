/** The call sheet as input for the PDF writer. */
import { parseISO, timeOfDay, todayISO } from '../../core/base/dates';
import { withLatinDigits } from '../../core/base/text';
import type { Booking } from '../../core/store/model';
import type { PdfBlock, PdfDocument } from '../../formats/pdf/make';
import { isLatin } from '../document/format';
import { CHECK_NOTICE } from './check-notice';
import { callSheetData, type CallSheetData } from './data';
import { dateLabel, footerLine, sheetTitle, versionLabel } from './labels';
import { COLUMNS, isShown, outline, timeBoxes, type OutlineBlock, type SheetSection } from './outline';

/** The PDF fonts are Latin only. A date or time in another script would print as "?". */
const inLatin = (local: string, replacement: string): string =>
  isLatin(local) ? withLatinDigits(local) : replacement;

/** Replaces the formats of a device whose language has another script. */
function withLatinDates(data: CallSheetData): CallSheetData {
  return {
    ...data,
    dateText: day =>
      inLatin(data.dateText(day), parseISO(day).toLocaleDateString('en-GB', { dateStyle: 'full' })),
    sunTime: when => inLatin(data.sunTime(when), timeOfDay(when.getTime())),
    sunZone: inLatin(data.sunZone, 'the producer’s time zone'),
  };
}

export function callSheetPdf(booking: Booking): PdfDocument {
  const data = withLatinDates(callSheetData(booking));
  const today = inLatin(new Date().toLocaleDateString(), todayISO());
  // The PDF fonts have no arrow, and the fallback ">" reads badly between two dates.
  const dates = dateLabel(booking, data.dateText).replace('→', '–');
  const subtitle = [booking.client, dates, versionLabel(data.cs)].filter(Boolean).join('   ·   ');
  return {
    title: sheetTitle(booking),
    fit: true,
    footer: footerLine(data.producerLine, today),
    blocks: [
      { type: 'title', text: booking.title },
      { type: 'subtitle', text: subtitle },
      { type: 'times', items: timeBoxes(data).map(({ label, text }) => [label, text]) },
      ...outline(data).map(sectionBlocks).flatMap(withGap),
      { type: 'space', h: 10 },
      { type: 'text', text: CHECK_NOTICE, size: 8, gray: 0.35 },
    ],
  };
}

function sectionBlocks({ id, title, blocks }: SheetSection): PdfBlock[] {
  const content = blocks.filter(isShown).map(pdfBlock);
  if (!content.length && id === 'crew') content.push({ type: 'text', text: 'No crew assigned yet.' });
  return content.length || id === 'location' ? [{ type: 'heading', text: title }, ...content] : [];
}

/** Adds a space above a section, unless it follows a table, which has one below it already. */
const withGap = (section: PdfBlock[], index: number, sections: PdfBlock[][]): PdfBlock[] => {
  const before = sections.slice(0, index).flat().at(-1);
  return section.length && before && before.type !== 'table'
    ? [{ type: 'space', h: 5 }, ...section]
    : section;
};

function pdfBlock(block: OutlineBlock): PdfBlock {
  switch (block.type) {
    case 'row':
      return { type: 'kv', k: block.label, v: block.text, link: block.href };
    case 'table': {
      const columns = COLUMNS[block.name];
      return { type: 'table', head: Object.keys(columns), widths: Object.values(columns), rows: block.rows };
    }
    default:
      return { type: 'text', text: block.text, bold: block.type === 'day' };
  }
}
