/** The script of `invoice.html`, where a client opens a quote or invoice. The document is in the address's fragment. */
import { docCss, docPrintCss } from '../../core/base/document-styles';
import { h } from '../../core/base/element';
import { LinkError, MAX_LINK_BYTES, unpack } from '../../formats/packed-link';
import { qrSvg } from '../../qr/svg';
import { docTitle } from '../document/content';
import { readSnapshot } from '../document/read-snapshot';
import { renderDoc } from '../document/render';
import { barContent } from './bar';

const holder = document.getElementById('doc');

addEventListener('hashchange', () => location.reload());
showDocument().catch(showError);

async function showDocument(): Promise<void> {
  const doc = readSnapshot(await unpack(location.hash, { max: MAX_LINK_BYTES }));
  // The sheet scrolls sideways if it must, so it needs to be focusable for keyboard users.
  const paper = h('div', { class: 'paper', tabIndex: 0 }, renderDoc(doc, { qr: qrSvg }));
  const bar = barContent(doc, paper);
  document.title = docTitle(doc);
  document.head.append(h('style', null, `${docCss('.paper ')}\n${docPrintCss}`));
  document.getElementById('bar')?.replaceChildren(...bar);
  holder?.replaceChildren(paper);
}

function showError(error: unknown): void {
  // The browser's own messages about base64 or JSON would mean nothing to a client.
  const known = error instanceof LinkError ? error : undefined;
  holder?.replaceChildren(
    h(
      'div',
      { class: 'msg', role: 'alert' },
      h('h1', null, 'This link does not open an invoice'),
      h('p', null, known?.message ?? 'It is incomplete or damaged.'),
      h(
        'p',
        null,
        // A fresh link would fail in an old browser too.
        known?.code === 'old'
          ? 'Or ask the person who sent it for the PDF.'
          : 'Ask the person who sent it for a fresh link, or for the PDF.',
      ),
    ),
  );
}
