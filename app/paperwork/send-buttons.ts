/** The row of buttons that sends a call sheet, a quote or an invoice: print, PDF, e-mail, share, web page, copy. */
import { h } from '../core/base/element';
import { reason } from '../core/base/text';
import { button } from '../core/ui/components';
import { toolsRow } from '../core/ui/control-rows';
import { copyText, shareOrCopy } from '../core/ui/copy-text';
import { oneAtATime } from '../core/ui/load';
import { busy, toast } from '../core/ui/messages';
import { saveOrShare } from '../core/ui/save-or-share';
import { sheet, sheetFoot } from '../core/ui/sheet';
import type { PdfDocument } from '../formats/pdf/make';

/** One document, in every form in which it leaves the app. */
export interface Sendable {
  /** The title for the share sheet. */
  title: string;
  /** The file name without its extension. */
  fileName: string;
  text: () => string;
  /** The web page's file name. Defaults to `fileName`. */
  pageFileName?: string;
  pdf: () => PdfDocument | Promise<PdfDocument>;
  /** Resolves to whether the print dialog opened. */
  print: () => Promise<boolean>;
  /** The standalone web page. */
  html: () => string | Promise<string>;
}

/** Resolves to whether the document went out. */
type Send = (doc: Sendable) => Promise<boolean>;

/**
 * @param current reads the document from the store, on every tap
 * @param mailLink the e-mail button, which differs between kinds of document
 * @param onSent called after any of the other five buttons succeeded
 */
export function sendButtons(
  current: () => Sendable,
  mailLink: HTMLElement,
  onSent?: () => void,
): HTMLElement {
  const action = (key: string, label: string, send: Send): HTMLElement =>
    button(
      label,
      oneAtATime(async () => {
        if (await send(current())) onSent?.();
      }),
      '',
      { 'data-fk': `send:${key}` },
    );
  return toolsRow(
    'Send',
    action('print', '🖨 Print', doc => doc.print()),
    action('pdf', '📄 Save PDF', savePdf),
    mailLink,
    action('share', '📤 Share', share),
    action('page', '💾 Web page', saveWebPage),
    action('copy', 'Copy text', doc => copyText(doc.text())),
  );
}

const share: Send = doc => {
  const text = doc.text();
  return shareOrCopy({ title: doc.title, text }, () => copyText(text));
};

const saveWebPage: Send = async doc =>
  saveOrShare(await doc.html(), `${doc.pageFileName ?? doc.fileName}.html`, 'text/html');

const savePdf: Send = async doc => {
  try {
    const [writer, content] = await busy(
      'Making the PDF…',
      Promise.all([import('../formats/pdf/make'), doc.pdf()]),
    );
    if (writer.lacksCharacters(content)) {
      const choice = await askPdfOrPrint(writer.PDF_LACKS_CHARACTERS);
      if (choice !== 'pdf') return choice === 'print' && (await doc.print());
    }
    const saved = await saveOrShare(writer.makePdf(content), `${doc.fileName}.pdf`, 'application/pdf');
    if (saved) toast('PDF saved');
    return saved;
  } catch (failure) {
    toast(`Could not make the PDF: ${reason(failure)}`);
    return false;
  }
};

/** Warns before saving, because on a phone the file goes straight to the share sheet. Resolves to null if dismissed. */
const askPdfOrPrint = (warning: string): Promise<'pdf' | 'print' | null> =>
  new Promise(resolve => {
    const answer = (choice: 'pdf' | 'print') => (): void => {
      resolve(choice);
      close();
    };
    const { close } = sheet(
      'Save PDF',
      h(
        'div',
        { class: 'stack' },
        h('p', null, warning),
        sheetFoot(button('Save PDF anyway', answer('pdf')), button('🖨 Print', answer('print'), 'primary')),
      ),
      { onClose: () => resolve(null) },
    );
  });
