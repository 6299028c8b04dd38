import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { button, checkbox, find, press, pressNow, texts, toasts } from '../../../../test/dom';
import { db, flush, replace } from '../../../core/store/database';
import { blank, type GearItem } from '../../../core/store/model';
import { closeSheet } from '../../../core/ui/sheet';
import { makeZip } from '../../../formats/fixtures/make-zip';
import '../../../styles.css';
import { applyGearImport } from './apply';
import { fillStorage } from './fixtures/storage';
import { planGearImport } from './plan';
import { openGearImport } from './sheet';
import { lastImport, offerUndo } from './undo-bar';

const own = (...gear: GearItem[]): void => replace({ ...blank(), gear });
const open = (text: string): Promise<void> => openGearImport({ file: new File([text], 'kit.csv') });
const select = (name: string | RegExp) => page.getByRole('combobox', { name, exact: true });
const column = (heading: string) => select(`What the column “${heading}” is`);
const shown = (): string => find('.import').textContent;
const counts = (): string => find('.import-counts').textContent;

async function paste(text: string): Promise<void> {
  await page.getByLabelText('Or paste the list here').fill(text);
  await press('Use the pasted list');
  await expect.element(page.getByRole('heading', { name: 'Check the columns' })).toHaveFocus();
}

beforeEach(() => own());
afterEach(() => {
  vi.useRealTimers();
  closeSheet();
  for (const element of document.querySelectorAll('.toast, .undo-bar')) element.remove();
  localStorage.clear();
});

test('an unreadable file gets its sentence, and the sheet stays usable', async () => {
  await openGearImport({ file: new File(['%PDF-1.4'], 'kit.pdf') });
  expect(find('[role=alert]').textContent).toMatch(/^“kit.pdf” is a PDF/);
  await paste('2x Stand');
  expect(shown()).toContain('the pasted text: 1 line.');
  await press('Choose another list');
  await expect.element(page.getByLabelText('Or paste the list here')).toHaveValue('2x Stand');
  expect(find('[role=alert]').hidden).toBe(true);
});

test('a slow read is dropped when a newer one overtakes it', async () => {
  let deliver!: (bytes: ArrayBuffer) => void;
  const bytes = new Promise<ArrayBuffer>(resolve => (deliver = resolve));
  const file = Object.assign(new File(['x'], 'slow.csv'), { arrayBuffer: () => bytes });
  const slow = openGearImport({ file });
  expect(shown()).toContain('Reading…');
  await paste('Tripod');
  deliver(await new Blob(['Camera']).arrayBuffer());
  await slow;
  expect(texts('.import .line > b')).toEqual(['Tripod']);
});

test('a target belongs to one column, except Notes', async () => {
  await open('Item,Serial,Tag,Empty,Notes,Value\nFX6,A1,T-77,,Mine,£900');
  expect(shown()).toContain('1 empty column is not shown.');
  expect(shown()).toContain('The values in this list are in £.');
  await column('Tag').selectOptions('serial');
  await expect.element(column('Serial')).toHaveValue('');
  await expect
    .poll(() => find('#sr-live').textContent)
    .toBe('“Serial” is now skipped: only one column can be that.');
  await column('Serial').selectOptions('notes');
  expect(find('.import .line').textContent).toBe('FX6S/N T-77 · $900Serial: A1\nMine');
  await column('Item').selectOptions('');
  expect(shown()).toContain('No items come out of these columns.');
  await expect.element(button('Add 0 items to my Equipment')).toBeDisabled();
});

test('values with the user’s own money sign are not foreign, whether or not a space follows it', async () => {
  replace({ ...blank(), profile: { ...blank().profile, currency: '€ ' } });
  await open('Item,Value\nFX6,€900');
  expect(find('.import .line').textContent).toContain('€ 900');
  expect(shown()).not.toContain('The values in this list are in');
});

test('choices for duplicates stay with their rows when the columns change', async () => {
  const serials = Array.from({ length: 31 }, (_, n) => `S${n}`);
  own(...serials.map(serial => ({ id: serial, name: `Mine ${serial}`, serial })));
  await open(`Item,Serial,Tag\n,,Extra\n${serials.map(serial => `Lav ${serial},${serial},`).join('\n')}`);
  expect(counts()).toBe('Adds 0, skips 31.');
  expect(shown()).toContain('And 1 more, which follow “All of these”.');
  await select('What to do with Lav S1').selectOptions('update');
  // The first row becomes an item too, which moves every other item down by one.
  await column('Tag').selectOptions('make');
  await expect.element(select('What to do with Lav S1')).toHaveValue('update');
  await expect.element(button('Add 1 and update 1')).toBeEnabled();
  await select('What to do with every item you already have').selectOptions('add');
  await expect.element(select('What to do with Lav S1')).toHaveValue('add');
  expect(counts()).toBe('Adds 32.');
});

test('the sheet, the heading row and the name-only rows can be chosen', async () => {
  const sheetOf = (...rows: string[]): string =>
    rows.map(row => `<row>${row.replace(/([^,]+),?/g, '<c t="str"><v>$1</v></c>')}</row>`).join('');
  const workbook = makeZip([
    { name: 'xl/workbook.xml', data: '<sheet name="Old" state="hidden"/><sheet name="Kit"/>' },
    { name: 'xl/worksheets/sheet1.xml', data: sheetOf('Betacam') },
    {
      name: 'xl/worksheets/sheet2.xml',
      data: sheetOf('Spring', 'Item,Qty,Where', 'FX6,1,Van', 'AUDIO', 'Monitor'),
    },
  ]);
  await openGearImport({ file: new File([workbook], 'kit.xlsx') });
  expect(shown()).toContain('Not items, so passed over: 2 headings (row 1 “Spring”, row 4 “AUDIO”).');
  await select(/^2 rows with only a name/).selectOptions('items');
  expect(counts()).toBe('Adds 3.');
  await expect.element(select(/^2 rows with only a name/)).toHaveFocus();

  await checkbox('The first row holds the headings').click();
  await expect.element(column('Column A')).toBeVisible();
  await checkbox('The first row holds the headings').click();
  expect(shown()).toContain('kit.xlsx: 3 rows under the headings.');
  await select(/^Sheet:/).selectOptions('Old (1 row)');
  expect(texts('.import .line > b')).toEqual(['Betacam']);
});

test.each([6, 7])('%d problems', async count => {
  await open(`Item,Qty\n${'Stand,some\n'.repeat(count)}${'Clamp,4\n'.repeat(count)}`);
  expect(find<HTMLDetailsElement>('.import-problems').open).toBe(count === 6);
  expect(texts('.import-problems li')[0]).toBe('Row 2: “some” is not a quantity, so 1 is used');
});

test('a list that does not fit changes nothing, and fits without its notes', async () => {
  flush();
  fillStorage(8000);
  await open(`Item,Notes\n${`Stand,${'n'.repeat(2000)}\n`.repeat(5)}`);
  await press('Add 5 items to my Equipment');
  await expect.element(page.getByRole('alert')).toHaveTextContent('so nothing was added');
  expect(db.gear).toEqual([]);
  await column('Notes').selectOptions('');
  // A double tap adds them once.
  pressNow('Add 5 items to my Equipment');
  pressNow('Add 5 items to my Equipment');
  await expect.element(button('Undo')).toHaveFocus();
  expect(db.gear).toHaveLength(5);
});

test('the undo bar stays while it has the focus, and the sheet offers the undo afterwards', async () => {
  const importOne = (name: string) => offerUndo(applyGearImport(planGearImport([{ name }])), name);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  importOne('first');
  const undo = importOne('second');
  undo?.focus();
  vi.advanceTimersByTime(27_000);
  expect(texts('.undo-bar > span')).toEqual(['1 added']);
  undo?.blur();
  vi.advanceTimersByTime(1000);
  expect([texts('.undo-bar'), toasts()]).toEqual([[], ['Undo is still under Import… until Zarn is closed']]);
  vi.useRealTimers();

  await openGearImport();
  expect(shown()).toContain('The last import (1 added, from second) can still be undone.');
  await press('Undo that import');
  expect(toasts()).toContain('Import undone: 1 item removed');
  expect(shown()).not.toContain('can still be undone');
  expect(db.gear).toMatchObject([{ name: 'first' }]);

  importOne('third');
  await expect.element(find('.undo-bar')).not.toBeVisible();
  expect([offerUndo(applyGearImport({ rows: [] }), 'nothing'), lastImport()]).toEqual([null, null]);
});
