/**
 * Exports the asset register: a CSV file of all equipment with serial numbers and values, for an insurer or the police.
 */
import { csvFile, csvText } from '../../core/base/csv';
import { todayISO } from '../../core/base/dates';
import { db } from '../../core/store/database';
import type { GearItem, Profile } from '../../core/store/model';
import { qtyOf, totalValue, unitValue } from '../../core/store/queries';
import { toast } from '../../core/ui/messages';
import { saveOrShare } from '../../core/ui/save-or-share';
import { compare } from '../../core/base/text';
import { lastService } from './service';

const byCategory = (a: GearItem, b: GearItem): number =>
  compare(a.category ?? '', b.category ?? '') || compare(a.name ?? '', b.name ?? '');

/** Removes floating-point noise, so that 3 × 0.1 is 0.3. */
const exact = (amount: number): number => Number(amount.toPrecision(12));

/** Builds the CSV text. The equipment import recognises the file by its headings, so update it if you change them. */
export function assetRegister(gear: readonly GearItem[], { currency, business }: Profile): string {
  const sign = currency.trim() || '$';
  const heading = [
    'Item',
    'Category',
    'Serial number',
    'Where',
    'Quantity',
    `Value each (${sign})`,
    `Total (${sign})`,
    'Purchased',
    'Warranty until',
    'Firmware',
    'Last service',
    'Notes',
  ];
  const items = gear
    .toSorted(byCategory)
    .map(item => [
      item.name,
      item.category,
      item.serial,
      item.location,
      qtyOf(item),
      unitValue(item) || '',
      exact(totalValue(item)) || '',
      item.purchased,
      item.warranty,
      item.firmware,
      lastService(item),
      item.notes,
    ]);
  const blank = (cells: number): string[] => Array<string>(cells).fill('');
  const source = ['Zarn asset register', new Date().toLocaleDateString(), business]
    .filter(Boolean)
    .join(', ');
  const sum = gear.reduce((total, item) => total + totalValue(item), 0);
  const total = [...blank(5), 'Total', exact(sum), ...blank(4), source];
  // `csvFile` adds a byte-order mark, which tells spreadsheets that the text is UTF-8.
  return csvFile([heading, ...items, total].map(row => row.map(csvText)));
}

export async function exportAssetRegister(): Promise<void> {
  const name = `zarn-asset-register-${todayISO()}.csv`;
  if (await saveOrShare(assetRegister(db.gear, db.profile), name, 'text/csv')) toast('Asset register saved');
}
