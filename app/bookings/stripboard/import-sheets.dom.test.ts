import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { button, find, press } from '../../../test/dom';
import { h } from '../../core/base/element';
import { byId, replace, update } from '../../core/store/database';
import { blank, type Booking } from '../../core/store/model';
import { closeSheet } from '../../core/ui/sheet';
import { boardPlan } from '../board';
import { openImport } from './script-import';
import { openShotImport } from './shot-import-sheet';

const booking: Booking = { id: 'b', date: '2026-03-02', endDate: '2026-03-03' };
const stored = (): Booking => byId('bookings', 'b')!;
const board = (): string[] =>
  boardPlan(stored()).list.map(strip =>
    strip.type === 'scene' ? `${strip.scene} ${strip.set}` : strip.type,
  );

beforeEach(() => replace({ ...blank(), bookings: [{ ...booking }] }));
afterEach(() => {
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

const status = () => page.getByRole('dialog').getByRole('status');
const choose = (label: string, name: string, ...parts: BlobPart[]) =>
  userEvent.upload(page.getByLabelText(label), new File(parts, name));
const expectText = (words: string | RegExp) => expect.element(page.getByText(words)).toBeVisible();
const closed = () => expect.element(page.getByRole('dialog')).not.toBeInTheDocument();

test('a script fills the board, and a second one is appended or replaces it', async () => {
  openImport(booking);
  await press('Use the pasted text');
  await expect.element(status()).toHaveTextContent('Nothing pasted yet.');
  await page.getByLabelText('Pasted script text').fill('Dear Ana');
  await press('Use the pasted text');
  await expect
    .element(status())
    .toHaveTextContent(
      'No scene headings found in the pasted text. Scenes start with INT. or EXT. (for example "INT. KITCHEN - NIGHT").',
    );
  await press('Try a sample script');
  await expectText('2 scenes added from the sample script, waiting under Not scheduled yet');
  await closed();
  expect(board()).toEqual(['break', 'break', '1 BOATHOUSE', '2 JETTY']);
  expect(stored().board?.cast).toEqual(['MARA', 'THEO']);

  update(db => void db.bookings[0]?.board?.list?.unshift({ id: 'n', type: 'banner', text: 'Lunch' }));
  const script =
    'A7 INT. CAF\u00c9 - DAY\n\nTHEO\nHello.\n\nEXT. QUAY\n\nANA\nHello.\n\nINT. BAR\n\nANA\nHi.';
  const windows1252 = Uint8Array.from(script, letter => letter.charCodeAt(0));
  openImport(booking);
  await choose('Script file', 'next.fountain', windows1252);
  await expect
    .element(status())
    .toHaveTextContent(
      '3 scenes found in next.fountain. The board already has 2: Replace themAdd to the end',
    );
  await press('Add to the end');
  expect(board()).toEqual([
    'banner',
    'break',
    'break',
    '1 BOATHOUSE',
    '2 JETTY',
    'A7 CAFÉ',
    '8 QUAY',
    '9 BAR',
  ]);
  expect(stored().board?.cast).toEqual(['MARA', 'THEO', 'ANA']);

  openImport(booking);
  await press('Try a sample script');
  const ask = vi.spyOn(window, 'confirm').mockReturnValue(false);
  await press('Replace them');
  expect(board()).toHaveLength(8);
  ask.mockReturnValue(true);
  await press('Replace them');
  await closed();
  expect(board()).toEqual(['break', 'break', '1 BOATHOUSE', '2 JETTY']);
  expect(stored().board?.cast).toEqual(['MARA', 'THEO']);
});

test('files that are not scripts are refused, and closing the sheet cancels the import', async () => {
  openImport(booking);
  await choose('Script file', 'scan.txt', new Uint8Array(100));
  await expect
    .element(status())
    .toHaveTextContent('Could not read that file: This is neither a Word file (.docx) nor plain text.');
  await choose('Script file', 'film.fdx', '<?xml version="1.0"?><FinalDraft>INT. BAR - DAY</FinalDraft>');
  await expect.element(status()).toHaveTextContent('Save it as one of them, or paste the text instead.');
  await choose('Script file', 'scan.DOCX', 'text');
  await expect.element(status()).toHaveTextContent('Could not read that file: Not a .docx file');

  let finish = (_: ArrayBuffer): void => {};
  const read = new Promise<ArrayBuffer>(resolve => (finish = resolve));
  vi.spyOn(File.prototype, 'arrayBuffer').mockReturnValue(read);
  await choose('Script file', 'slow.txt', 'INT. BAR - DAY');
  await expect.element(status()).toHaveTextContent('Reading…');
  await press('Close');
  finish(new TextEncoder().encode('INT. BAR - DAY').buffer);
  await read;
  await new Promise(requestAnimationFrame);
  expect(stored()).not.toHaveProperty('board');
});

test('a shot list puts shots on the booking, and new scenes on the board', async () => {
  openShotImport(booking);
  await choose('Shot list file', 'empty.csv', ' ');
  await expect
    .element(status())
    .toHaveTextContent(
      "Nothing found in empty.csv. One shot per line; put each scene's heading (INT. KITCHEN - DAY, or Scene 12) above its shots.",
    );
  await page.getByLabelText('Pasted shot list').fill('Scene 12\nWide\nClose');
  await press('Add these shots');
  await expectText('2 shots added, and 1 scene put on the stripboard: check them');
  await closed();
  expect(board()).toEqual(['break', 'break', '12 ']);

  openShotImport(booking);
  await choose('Shot list file', 'more.csv', '\ufeffScene,Shot\r\n12,Insert\r\n');
  await expectText('1 shot added');
  expect(stored().shots).toMatchObject([
    { scene: '12', text: 'Wide' },
    { scene: '12', text: 'Close' },
    { scene: '12', text: 'Insert' },
  ]);
  expect(stored().shotImportReview?.scenes).toBe(1);
});

test.each([
  ['script', openImport],
  ['shot list', openShotImport],
])('a pasted %s survives a tap beside the sheet, and ✕ asks first', async (_, open) => {
  const question = vi.spyOn(window, 'confirm').mockReturnValue(false);
  open(booking);
  await choose('file', 'scan.txt', new Uint8Array(100));
  await expect.element(status()).toHaveTextContent('Could not read that file');
  await press('Close');
  await closed();
  expect(question).not.toHaveBeenCalled();

  open(booking);
  await page.getByRole('textbox').fill('INT. BAR - DAY');
  await userEvent.click(find('.sheet-back'), { position: { x: 2, y: 2 } });
  await page.getByRole('textbox').click();
  await press('Close');
  expect(question).toHaveBeenCalledOnce();
  // The answer has arrived. Before, the stored bookings could still be merged into those of the next test.
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  await expect.element(page.getByRole('textbox')).toHaveValue('INT. BAR - DAY');
  closeSheet();
});

test('a double tap on the button that ends the import presses nothing on the page below', () => {
  const below = vi.fn();
  document.body.append(h('button', { style: 'position: fixed; inset: 0', onclick: below }));
  openShotImport(booking);
  (page.getByLabelText('Pasted shot list').element() as HTMLTextAreaElement).value = 'Wide';
  // A phone doesn't count the taps.
  const at = { clientX: 50, clientY: 50, detail: 1, bubbles: true };
  button('Add these shots').element().dispatchEvent(new MouseEvent('click', at));
  expect(stored().shots).toHaveLength(1);
  document.elementFromPoint(50, 50)?.dispatchEvent(new MouseEvent('click', at));
  expect(below).not.toHaveBeenCalled();
});

test('nothing claims success on a booking that was deleted meanwhile', async () => {
  openShotImport(booking);
  openImport(booking);
  replace(blank());
  await press('Try a sample script');
  await expectText('That was deleted meanwhile, so the change was not saved.');
  await userEvent.keyboard('{Escape}');
  await page.getByLabelText('Pasted shot list').fill('Wide');
  await press('Add these shots');
  await expect.element(page.getByLabelText('Pasted shot list')).toHaveValue('Wide');
  expect(document.body.textContent).not.toMatch(/added/);
});
