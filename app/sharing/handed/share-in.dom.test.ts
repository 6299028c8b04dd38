import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { button, press, texts, toasts, topSheet, until } from '../../../test/dom';
import { scene } from '../../bookings/fixtures/strips';
import { addDays, todayISO } from '../../core/base/dates';
import { db, replace } from '../../core/store/database';
import { blank, type Booking } from '../../core/store/model';
import '../../styles.css';
import { arrived } from './share-in';

const today = todayISO();
const booking = (title: string, days: number, more?: Partial<Booking>): Booking => ({
  id: title,
  title,
  date: addDays(today, days),
  ...more,
});
const named = (name: string, type = '', content: BlobPart = 'Wide shot'): File =>
  new File([content], name, { type });
const buttons = (): string[] => texts('.handed-in button');

afterEach(async () => {
  while (document.querySelector('.sheet')) await userEvent.keyboard('{Escape}');
  for (const toast of document.querySelectorAll('.toast')) toast.remove();
});

const SCRIPT = ['🎬 Script for TC Notes', '📜 Teleprompter'];
const KIT = '🎥 Kit list for Equipment';
const XLSX = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';

test.each([
  ['a backup, whatever the case of its name', named('notes.JSON'), ['Restore this backup', 'Not now']],
  ['a workbook', named('kit.xlsx'), [KIT]],
  ['a workbook known only by its type', named('kit', XLSX), [KIT]],
  ['a table', named('kit.csv'), [...SCRIPT, KIT, `Film · ${today}`]],
  ['a PDF', named('script.pdf'), SCRIPT],
  ['a Final Draft script', named('script.fdx'), SCRIPT],
  ['plain text', named('notes.txt'), [...SCRIPT, `Film · ${today}`]],
])('%s offers what it can become', async (_, file, offered) => {
  replace({ ...blank(), bookings: [booking('Film', 0)] });
  await arrived(file);
  expect(buttons().map(words => words.trim())).toEqual(offered);
});

test('coming bookings are offered first, and the thirteenth is in a list', async () => {
  const coming = Array.from({ length: 11 }, (_, days) => booking(`In ${days}`, days));
  const past = [booking('Old', -9), booking('Recent', -2)];
  const over = [booking('Off', 1, { status: 'Cancelled' }), booking('Done', 1, { status: 'Archived' })];
  replace({ ...blank(), bookings: [...past, ...over, ...coming.toReversed()] });
  await arrived(named('shots.txt'));
  const titles = buttons()
    .slice(2)
    .map(words => words.split(' · ')[0]);
  expect(titles).toEqual([...coming.map(({ title }) => title), 'Recent']);
  expect(texts('.handed-in option')).toEqual(['More bookings (1)…', `Old · ${addDays(today, -9)}`]);
  await page.getByLabelText('More bookings').selectOptions(`Old · ${addDays(today, -9)}`);
  await until(() => db.bookings.find(({ id }) => id === 'Old')?.shots?.length === 1);
  expect(toasts()).toEqual(['1 shot added to Old']);
});

test.each([
  ['a zip that is called text', named('shots.txt', '', 'PK\x03\x04'), /^That file is not text/],
  ['a picture', named('shots.txt', '', new Uint8Array(64)), /^That file is not text/],
  ['an empty file', named('shots.txt', '', ' '), /^Nothing found in shots.txt: one shot per line/],
  ['a broken Word file', named('shots.docx', '', 'PK\x03\x04'), /^Could not read that file: /],
])('%s adds no shots, and the sheet stays', async (_, file, message) => {
  replace({ ...blank(), bookings: [booking('Film', 0)] });
  await arrived(file);
  await press(/^Film/);
  await until(() => toasts().length);
  expect(toasts()).toEqual([expect.stringMatching(message)]);
  await expect.element(topSheet()).toBeVisible();
  expect(db.bookings[0]?.shots ?? []).toEqual([]);
});

test('a choice whose sheet was closed while its code loaded opens nothing', async () => {
  replace(blank());
  await arrived(named('kit.xlsx'));
  // Both in one task, so that the code can't arrive in between.
  for (const name of [KIT, 'Close']) (button(name).element() as HTMLElement).click();
  await import('../../resources/gear/import/sheet');
  await new Promise(resolve => setTimeout(resolve));
  expect(texts('.sheet')).toEqual([]);
});

test('a shot list in Windows’ encoding is read, and its scenes are put on the board', async () => {
  replace({ ...blank(), bookings: [booking('Film', 0)] });
  const text = Uint8Array.from('INT. CAF\u00c9 - DAY\nWide', char => char.charCodeAt(0));
  await arrived(named('shots.txt', '', text));
  await press(/^Film/);
  await until(() => toasts().length);
  expect(toasts()).toEqual(['1 shot added to Film, and 1 scene put on its stripboard: check them']);
  expect(db.bookings[0]?.board?.list).toContainEqual(expect.objectContaining({ set: 'CAFÉ' }));
  expect(document.querySelector('.sheet')).toBeNull();
});

test('the scenes of a shot list are found by the days of the board’s story', async () => {
  const yard = scene('yard', { scene: '7', ie: 'EXT', set: 'YARD', tod: 'DAY 2' });
  replace({ ...blank(), bookings: [{ ...booking('Film', 0), board: { list: [yard] } }] });
  await arrived(named('shots.txt', '', 'EXT. YARD - DAY 2\nWide'));
  await press(/^Film/);
  await until(() => toasts().length);
  expect(db.bookings[0]?.shots).toMatchObject([{ text: 'Wide', scene: '7' }]);
});
