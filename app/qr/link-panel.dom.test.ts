/*
 * Checks the link panel at the lengths where its behaviour changes, in a real document. Each test
 * builds a panel around a link of an exact length, then looks at the QR code, the e-mail or the
 * copying by hand.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { find, press, texts, toasts } from '../../test/dom';
import { readCode } from './fixtures/read-code';
import { linkPanel } from './link-panel';

const NOTE = 'Scan this';

function open(length: number): string {
  const link = 'https://a.example/#'.padEnd(length, 'xY7');
  const options = { label: 'Link', title: 'T', subject: 'S', qr: NOTE, tooLong: 'Too long' };
  document.body.replaceChildren(...linkPanel(link, { ...options, body: text => `Hi ${text}` }).elements);
  return link;
}

afterEach(() => vi.restoreAllMocks());

// Each length sits on a limit or just past it: 800 is the last small code, 1600 the last without a
// caution, and 2800 the last to get a code.
test.each([
  [800, 180, /^Scan this$/],
  [1600, 340, /^Scan this$/],
  [1601, 340, /^Scan this\. This is a long code/],
  [2800, 340, /long code/],
])('a link of %i characters gets a readable code', async (length, width, caption) => {
  const link = open(length);
  await expect.poll(() => texts('figcaption')[0]).toMatch(caption);
  expect(find('.code-box').offsetWidth).toBe(width);
  // Decodes the drawn code, so a damaged or shortened link would fail here.
  expect((await readCode(find('.code-box').innerHTML))?.text).toBe(link);
});

test('a longer link gets the sentence instead', () => {
  open(2801);
  expect(texts('.link-code')).toEqual(['Too long']);
});

test.each([
  [1700, false],
  [1701, true],
])('the e-mail for a link of %i characters', async (length, viaClipboard) => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  const link = open(length);
  const mail = find<HTMLAnchorElement>('a[href^="mailto:"]');
  // Keeps the browser from opening a mail app. The link's own click handler still runs.
  mail.addEventListener('click', event => event.preventDefault());
  mail.click();
  expect(new URL(mail.href).searchParams.get('body')).toBe(
    `Hi ${viaClipboard ? '[Paste the link here]' : link}`,
  );
  expect(write.mock.calls).toEqual(viaClipboard ? [[link]] : []);
});

test('without a share sheet or a clipboard, the link is selected for copying by hand', async () => {
  vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('Denied'));
  open(100);
  await press(/Share…/);
  await expect.poll(toasts).toEqual(['Select the link and copy it']);
  // The panel starts with an empty selection at 0, so a range of 0 to 100 shows that the failed
  // copy selected the whole link.
  expect(find<HTMLTextAreaElement>('textarea:focus')).toMatchObject({ selectionStart: 0, selectionEnd: 100 });
});
