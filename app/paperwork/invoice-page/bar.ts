/** The bar above the document: what it is, what is due, and what the client can do with it. */
import { todayISO } from '../../core/base/dates';
import { download } from '../../core/base/download';
import { h, nodes } from '../../core/base/element';
import { facts } from '../../core/base/facts';
import { mailUrl } from '../../core/base/links';
import { reason } from '../../core/base/text';
import { owing } from '../document/calc';
import { docName } from '../document/content';
import { pdfDocument } from '../document/pdf';
import type { Snapshot } from '../document/snapshot';
import { slug } from '../slug';
import { statusTag } from './status-tag';

/** @param paper the rendered document */
export function barContent(doc: Snapshot, paper: HTMLElement): Node[] {
  const tag = statusTag(doc, todayISO());
  const sender = doc.from?.[0];
  // A paid invoice has a `.pay-sec` too, holding only the thank-you stamp, so finding the element
  // isn't enough to offer "How to pay". The paper must already be rendered when this runs.
  const paySection = owing(doc) ? paper.querySelector<HTMLElement>('.pay-sec') : null;
  // The button stays enabled while the PDF is made, so this flag makes further clicks do nothing
  // instead of starting a second download.
  let saving = false;
  const pdfButton = button('Save PDF', async () => {
    if (saving) return;
    saving = true;
    pdfButton.textContent = 'Making the PDF…';
    // `savePdf` catches its own errors, so the label and the flag are reset after a failure as
    // well.
    await savePdf(doc);
    pdfButton.textContent = 'Save PDF';
    saving = false;
  });
  return nodes(
    h(
      'div',
      { class: 'bar-title' },
      h('h1', null, docName(doc)),
      h('small', null, facts(sender && `from ${sender}`, doc.title)),
    ),
    h('p', { class: `tag ${tag.style ?? ''}`.trim() }, tag.text),
    h(
      'div',
      { class: 'bar-actions' },
      // On a phone the pay section can be several screens down. A "#" link would replace the document in the address.
      paySection && button('How to pay', () => jumpTo(paySection), 'btn primary'),
      button('Print', () => print()),
      pdfButton,
      doc.email && h('a', { class: 'btn', href: mailUrl(doc.email, { subject: docName(doc) }) }, 'Reply'),
    ),
  );
}

const button = (label: string, onclick: () => unknown, classes = 'btn'): HTMLElement =>
  h('button', { type: 'button', class: classes, onclick }, label);

function jumpTo(section: HTMLElement): void {
  // A section can't normally take focus. The value −1 lets the script focus it without adding a
  // stop to the Tab order.
  section.tabIndex = -1;
  // Moving the focus lets keyboard and screen reader users continue from the section. The
  // scrolling is left to the next call.
  section.focus({ preventScroll: true });
  section.scrollIntoView();
}

async function savePdf(doc: Snapshot): Promise<void> {
  try {
    // The PDF writer loads on the first save. The import is inside the `try`, so a failed download
    // of it is reported like any other error.
    const { lacksCharacters, makePdf, PDF_LACKS_CHARACTERS } = await import('../../formats/pdf/make');
    const content = pdfDocument(doc);
    // Declining ends the save quietly, with no file and no error message.
    if (lacksCharacters(content) && !confirm(`${PDF_LACKS_CHARACTERS}\n\nSave this PDF anyway?`)) return;
    const name = `${doc.kind}-${slug(doc.number, 'doc')}.pdf`;
    download(new File([makePdf(content)], name, { type: 'application/pdf' }));
  } catch (error) {
    alert(`Could not make the PDF: ${reason(error)}`);
  }
}
