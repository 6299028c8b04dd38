/** A quote or invoice as an element. `core/base/document-styles.ts` styles it outside the app, `../paper.css` inside. */
import { fmtDate } from '../../core/base/dates';
import { typedText, withFooter } from '../../core/base/document-parts';
import { h, type Child } from '../../core/base/element';
import { facts } from '../../core/base/facts';
import { OUTSIDE_LINK } from '../../core/base/links';
import { epcPayload } from './bank-transfer';
import { calc, isPaid, isVoid, owing } from './calc';
import {
  COLUMNS,
  deadline,
  docName,
  lineRows,
  moneyOf,
  notesHeading,
  NUMERIC_COLUMNS,
  payButtons,
  payContext,
  shownStatus,
  totalRows,
  VOID_NOTICE,
} from './content';
import { payTexts } from './pay-methods';
import { KINDS, type Snapshot } from './snapshot';

interface RenderOptions {
  /** Turns text into the SVG markup of a QR code: `qrSvg`. Without it no codes are drawn. */
  qr?: (text: string, options: { cellSize: number }) => Promise<string>;
  /** Receives one promise per code. None rejects. Await them all before printing or saving the element. */
  pending?: Promise<unknown>[];
}

/** Returns at once. The QR codes fill in when they are ready. */
export function renderDoc(doc: Snapshot, options: RenderOptions = {}): HTMLElement {
  const { from = [], to = [] } = doc;
  // `totalRows` decides which rows exist and which are emphasised. The PDF uses it too, so a
  // change there reaches both.
  const totals = h(
    'div',
    { class: 'money-totals' },
    totalRows(doc).map(({ caption, value, total }) =>
      h('div', { class: total ? 'cs-kv total' : 'cs-kv' }, h('span', null, caption), h('b', null, value)),
    ),
  );
  // Several children can be false, null or undefined, such as the void notice on a valid invoice.
  // This relies on `h` drawing nothing for them.
  return h(
    'article',
    { class: 'cs-doc money-doc' },
    header(doc),
    isVoid(doc) && h('p', { class: 'cs-pre' }, h('b', null, VOID_NOTICE)),
    h('div', { class: 'money-parties' }, party('From', from), party('To', to.length ? to : ['—'])),
    h('h2', null, doc.title),
    h('p', { class: 'cs-sub' }, doc.when),
    linesTable(doc),
    withFooter(
      [
        totals,
        !!doc.notes && section('cs-sec', notesHeading(doc), typedText(doc.notes)),
        paySection(doc, options),
      ],
      facts(...from, docName(doc), shownStatus(doc)),
    ),
  );
}

/**
 * The first sender line serves as the brand, and `||` also replaces an empty string. Missing dates
 * are filtered out so that they leave no empty line.
 */
const header = (doc: Snapshot): HTMLElement =>
  h(
    'header',
    { class: 'cs-head' },
    h(
      'div',
      null,
      h('div', { class: 'cs-brand' }, doc.from?.[0] || 'Zarn'),
      h('div', { class: 'cs-kicker' }, KINDS[doc.kind].label.toUpperCase()),
    ),
    h(
      'div',
      { class: 'cs-when' },
      h('b', null, doc.number),
      [fmtDate(doc.date), deadline(doc)].filter(Boolean).map(line => h('div', null, line)),
    ),
  );

/** The stylesheets select `h4`. Its level is corrected for screen readers, since the title above is an `h2`. */
const heading = (text: string, level: number): HTMLElement => h('h4', { 'aria-level': level }, text);

/**
 * An empty list leaves the caption alone. The caller passes a dash for a missing recipient, but
 * nothing for a missing sender.
 */
const party = (caption: string, lines: readonly string[]): HTMLElement =>
  h(
    'div',
    null,
    heading(caption, 2),
    lines.map(line => h('div', null, facts(line))),
  );

const section = (classes: string, caption: string, ...content: Child[]): HTMLElement =>
  h('section', { class: classes }, heading(caption, 3), content);

function linesTable(doc: Snapshot): HTMLElement {
  // Head and body share this helper, so a column's heading gets the same class as its cells: `num`
  // for figures, `free` for the first column and none for the rest.
  const row = (tag: 'th' | 'td', cells: string[]): HTMLElement =>
    h(
      'tr',
      null,
      cells.map((text, column) =>
        h(tag, { class: NUMERIC_COLUMNS.includes(column) ? 'num' : column === 0 && 'free' }, text),
      ),
    );
  return h(
    'table',
    null,
    h('thead', null, row('th', COLUMNS)),
    h(
      'tbody',
      null,
      lineRows(doc).map(cells => row('td', cells)),
    ),
  );
}

/**
 * Gives the thank-you stamp, the ways to pay, or null when neither applies, as on a quote or a
 * void invoice.
 */
function paySection(doc: Snapshot, options: RenderOptions): HTMLElement | null {
  // This case has to come first. An invoice marked as paid has a balance of zero, so the `owing`
  // test below could drop the stamp.
  if (isPaid(doc))
    return section('cs-sec pay-sec', 'Payment', h('p', { class: 'paid-stamp' }, 'Paid, thank you'));
  const buttons = payButtons(doc);
  const instructions = payTexts(doc.pay ?? {});
  // Money can be owed with no way to pay it filled in. Null then avoids a heading with nothing
  // useful under it.
  if (!owing(doc) || (!buttons.length && !instructions.length)) return null;

  // The payload is for a bank transfer and can be missing, in which case the written account
  // details stand alone.
  const transfer = epcPayload(doc.pay ?? {}, payContext(doc));
  const dueBy = doc.due ? ` by ${fmtDate(doc.due)}` : '';
  // Buttons come first, then written instructions, then codes. Only a button with a `qr` caption
  // gets a code, and that code holds the same address as the button, so scanning and clicking lead
  // to the same place.
  return section(
    'cs-sec pay-sec',
    'How to pay',
    buttons.length > 0 &&
      h(
        'div',
        { class: 'pay-buttons' },
        buttons.map(({ id, label, host, href }) =>
          h(
            'a',
            { class: 'pay-btn', href, 'data-pay': id, ...OUTSIDE_LINK },
            label,
            !!host && [' ', h('small', null, host)],
          ),
        ),
      ),
    instructions.length > 0 && typedText(instructions.join('\n')),
    !!transfer && payCode(transfer, 'Scan with your banking app to fill in the transfer', options),
    buttons.map(({ href, qr }) => !!qr && payCode(href, qr, options)),
    h(
      'p',
      { class: 'pay-ref' },
      facts(`Balance due ${moneyOf(doc)(calc(doc).balance)}${dueBy}`, [
        'please quote ',
        h('span', { class: 'fact' }, doc.number),
        ' as the reference.',
      ]),
    ),
  );
}

/**
 * Returns the box while its square is still empty, and fills the square later through the
 * reference kept here. Without a `qr` function there is no box at all.
 */
function payCode(text: string, caption: string, { qr, pending }: RenderOptions): HTMLElement | null {
  if (!qr) return null;
  const square = h('div', { class: 'qr-box', role: 'img', 'aria-label': 'QR code' });
  const box = h('div', { class: 'pay-qr' }, square, h('small', { class: 'small' }, caption));
  // Both outcomes are handled in one `then`, so `drawn` fulfils even when a code fails, and one
  // bad code can't break a caller's `Promise.all`. Removing the whole box takes the caption with
  // it.
  const drawn = qr(text, { cellSize: 3 }).then(
    markup => (square.innerHTML = markup),
    // The written instructions above the code are enough to pay.
    () => box.remove(),
  );
  // The client's page passes no `pending`, since its codes can appear whenever they are ready.
  pending?.push(drawn);
  return box;
}
