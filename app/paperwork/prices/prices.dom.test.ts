import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { button, checkbox, find, press, texts, toasts, topSheet } from '../../../test/dom';
import { db, RECORD_GONE, replace } from '../../core/store/database';
import { mergeDb } from '../../core/store/merge';
import { blank, type MoneyLine, type PriceLine } from '../../core/store/model';
import '../../styles.css';
import { openPriceList } from './editor';
import { pickFromPriceList } from './picker';
import { changePriceLine, chooseRegion, priceLines, removePriceLine } from './price-list';

const BOOKING = { id: 'b', date: '2026-03-03', endDate: '2026-03-05' };

const seeded = (key: string): PriceLine => priceLines().find(({ seed }) => seed === key) ?? { id: '' };
const change = (key: string, fields: Partial<PriceLine>): boolean =>
  changePriceLine(seeded(key).id, line => Object.assign(line, fields));
const unfold = (category: string): Promise<void> => topSheet().getByText(category, { exact: true }).click();

beforeEach(() => replace({ ...blank(), profile: { ...blank().profile, currency: '£' } }));
afterEach(async () => {
  while (document.querySelector('.sheet')) await userEvent.keyboard('{Escape}');
  vi.restoreAllMocks();
});

test('a new list starts from the typical rates of the chosen region', async () => {
  openPriceList();
  await press(/^United Kingdom/);
  expect(db.priceList.region).toBe('uk');
  expect(document.querySelectorAll('.price-list details [data-id]')).toHaveLength(33);
  expect(texts(`[data-id="${seeded('mileage').id}"] > *`)).toEqual([
    'Mileage',
    '£0.55 / mile',
    'Usually £0.45–£0.75',
  ]);
  expect(find(`[data-id="${seeded('rush').id}"]`).textContent).toContain('few published rates');
  expect(find('.sheet').contains(document.activeElement)).toBe(true);
});

test.each([
  ['£', 'uk', false],
  ['$', 'au', false],
  ['$', 'eu', true],
  ['US$', 'ca', true],
] as const)('the sign %s with the rates of %s is warned about: %s', (currency, region, warned) => {
  replace({ ...db, profile: { ...db.profile, currency } });
  chooseRegion(region);
  openPriceList();
  expect(!!document.querySelector('.warn')).toBe(warned);
});

test('a new user who chooses a region is offered its currency', async () => {
  replace(blank());
  openPriceList();
  await press(/^United Kingdom/);
  await press('Use £');
  expect(db.profile.currency).toBe('£');
  await expect.poll(() => document.querySelector('.warn')).toBeNull();
  expect(texts(`[data-id="${seeded('shoot_day').id}"] .price`)).toEqual(['£600 / day']);
});

test('another region changes only the prices that the user has not touched', () => {
  chooseRegion('uk');
  change('shoot_day', { price: 700 });
  change('sound', { unit: 'week' });
  change('edit_hour', { desc: 'Cutting' });
  removePriceLine(seeded('wedding').id);
  chooseRegion('eu');
  expect(['shoot_day', 'sound', 'edit_hour', 'mileage'].map(seeded)).toMatchObject([
    { price: 700 },
    { price: 475, unit: 'week' },
    { price: 65, desc: 'Cutting' },
    { price: 0.4, unit: 'km' },
  ]);
  expect(priceLines()).toHaveLength(32);
});

test('a region chosen on another device changes no price that was set by hand, and restores no line', () => {
  chooseRegion('uk');
  const common = structuredClone(db);
  change('shoot_day', { price: 700 });
  removePriceLine(seeded('wedding').id);
  const own = structuredClone(db);

  replace(common);
  chooseRegion('eu');
  const moved = structuredClone(db);
  replace(blank());
  chooseRegion('us');
  const fresh = structuredClone(db);
  for (const [other, region, hour] of [
    [moved, 'eu', 65],
    [fresh, 'uk', 45],
  ] as const) {
    replace(mergeDb(own, other));
    expect(db.priceList.region).toBe(region);
    expect([seeded('shoot_day').price, seeded('edit_hour').price]).toEqual([700, hour]);
    expect(priceLines()).toHaveLength(32);
  }
});

test('a form saves only what was changed, and keeps what was typed if its line is gone', async () => {
  chooseRegion('uk');
  openPriceList();
  await press(/^Filming, full day/);
  change('shoot_day', { desc: 'Renamed elsewhere' });
  await page.getByLabelText('Price (£)').fill('650');
  await press('Save');
  expect(seeded('shoot_day')).toMatchObject({ desc: 'Renamed elsewhere', price: 650 });

  await press(/^Renamed elsewhere/);
  removePriceLine(seeded('shoot_day').id);
  await page.getByLabelText('Price (£)').fill('675');
  await press('Save');
  expect(toasts()).toContain(RECORD_GONE);
  expect(priceLines()).toHaveLength(32);
  const question = vi.spyOn(window, 'confirm').mockReturnValueOnce(false);
  await userEvent.keyboard('{Escape}');
  expect(question).toHaveBeenCalledOnce();
  await press('Save');
  expect(seeded('shoot_day').price).toBe(675);
});

test('a line in a category of the user’s own is shown when added, and can be deleted', async () => {
  chooseRegion('uk');
  openPriceList();
  await press(/Add a line/);
  await page.getByLabelText('Description').fill('Headshots');
  await page.getByLabelText('Category').fill('constructor');
  await press('Save');
  await press(/^Headshots.*No price/);
  vi.spyOn(window, 'confirm').mockReturnValue(true);
  await press('Delete');
  await expect.poll(() => priceLines().length).toBe(33);
});

test('picked lines become document lines, and ticks survive a price change', async () => {
  const picks: MoneyLine[][] = [];
  pickFromPriceList(BOOKING, lines => picks.push(lines));
  await press(/^United Kingdom/);
  await expect.element(button('Add lines')).toBeDisabled();
  await unfold('Post-production');
  for (const name of [/^Editing, full day/, /^Colour grading/, /^Sound mix/, /^Filming, full day/])
    await checkbox(name).click();
  await page.getByLabelText('Quantity of Colour grading').fill('');
  await press('Add 4 lines');
  expect(picks).toEqual([]);
  await page.getByLabelText('Quantity of Colour grading').fill('2.5');
  change('shoot_day', { price: 700 });
  removePriceLine(seeded('mix').id);
  await press('Add 3 lines');

  const id = expect.any(String);
  expect(picks).toEqual([
    [
      { id, desc: 'Filming, full day (up to 10 hours)', qty: 3, unit: 'day', price: 700 },
      { id, desc: 'Editing, full day', qty: 1, unit: 'day', price: 350 },
      { id, desc: 'Colour grading', qty: 2.5, unit: 'hour', price: 60 },
    ],
  ]);
  expect(picks[0]?.[0]?.id).not.toBe(seeded('shoot_day').id);
  expect(document.querySelector('.sheet')).toBeNull();
});
