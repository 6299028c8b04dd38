/** The problem report: an e-mail that the user writes and sends, with the details that help to answer it. */
import { h } from '../../core/base/element';
import { SUPPORT } from '../../core/settings';
import { button } from '../../core/ui/components';
import { buttonRow } from '../../core/ui/control-rows';
import { copyText } from '../../core/ui/copy-text';
import { sheet } from '../../core/ui/sheet';
import { VERSION } from '../../core/version';
import { details } from './details';
import { mailtoFor, withDetailsNote } from './mail';
import '../../core/ui/text-preview.css';
import './report.css';

export { SUPPORT } from '../../core/settings';
export { details } from './details';
export { mailtoFor } from './mail';

/**
 * Joined by three line breaks, which leave two blank lines under each question for the answer.
 */
const PROBLEM = [
  'What happened:',
  'What you expected instead:',
  'What you did just before (the steps, if you can):',
].join('\n\n\n');

/**
 * Reads the details once, when the sheet opens. The block on screen, both mail links and the
 * copied text share this `info`, so what the user reads is what gets sent, even if another error
 * is recorded meanwhile.
 */
export function openFeedback(): void {
  const info = details();
  // A `pre` takes no keyboard focus by itself. The tabIndex lets it be reached with the Tab key,
  // and the label says what it is.
  const block = h(
    'pre',
    { class: 'text-preview report-details', tabIndex: 0, 'aria-label': 'The details the email includes' },
    info,
  );
  // Passes `info` on explicitly: without it, `mailtoFor` would read the details again for each
  // link.
  const mail = (label: string, look: string, subject: string, ask: string): HTMLElement =>
    h('a', { class: `btn ${look}`, href: mailtoFor(`Zarn ${VERSION}: ${subject}`, ask, info) }, label);
  // On a narrow screen with large text, the address breaks before its "@".
  const support = (): HTMLElement =>
    h(
      'b',
      null,
      SUPPORT.split(/(?=@)/).flatMap(part => [h('wbr'), part]),
    );

  // `support()` is called for each place that shows the address, because an element can be in only
  // one place in the page.
  sheet(
    'Report a problem or send feedback',
    h(
      'div',
      { class: 'stack' },
      h(
        'p',
        null,
        'Something not working, or an idea for Zarn? Your email app opens with a message to ',
        support(),
        '. Say what happened in your own words: Zarn adds the details below. Nothing is sent until you send it.',
      ),
      buttonRow(
        mail('🐞 Report a problem', 'primary', 'a problem', PROBLEM),
        mail('💡 Send an idea or feedback', '', 'feedback', 'Your idea or feedback:'),
      ),
      h('div', { class: 'stack report-included' }, h('b', null, 'What the email includes'), block),
      small('Nothing from your bookings, crew, kit or notes. A screenshot helps too: add it to the email.'),
      small(
        'No email app opens? Copy the details and paste them into an email to ',
        support(),
        ' from wherever you write email.',
      ),
      h(
        'div',
        null,
        button('📋 Copy the details', () => copyDetails(info, block)),
      ),
      small(
        'What we do with an email you send: ',
        h('a', { href: 'privacy.html', target: '_blank', rel: 'noopener' }, 'privacy policy'),
        '.',
      ),
    ),
  );
}

const small = (...text: (string | HTMLElement)[]): HTMLElement => h('p', { class: 'muted small' }, text);

/**
 * Puts the address and the same note as in the e-mail above the details, so that the pasted text
 * is complete without a mail link.
 */
async function copyDetails(info: string, block: HTMLElement): Promise<void> {
  const copied = await copyText(
    `To: ${SUPPORT}\n\n${withDetailsNote(info)}`,
    `Copied. Paste it into an email to ${SUPPORT}`,
    'Select the details and copy them',
  );
  if (copied) return;
  // Copying failed, so the details are selected for the user to copy by hand, as the message asks.
  // `nearest` scrolls no further than needed, and not at all if the block is in view.
  getSelection()?.selectAllChildren(block);
  // On a phone, the details are above the part of the sheet that is on screen.
  block.scrollIntoView({ block: 'nearest' });
}
