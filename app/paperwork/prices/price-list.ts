/** Reads and changes the stored price list. */
import { groupBy, uid } from '../../core/base/text';
import { changeSetting, db, fillSetting, startSetting } from '../../core/store/database';
import type { Booking, MoneyLine, PriceLine } from '../../core/store/model';
import { shootDaysOf } from '../../core/store/queries';
import type { Region } from './rates';
import { CATEGORIES, movedToRegion, seedLines } from './seed-lines';

export const priceLines = (): readonly PriceLine[] => db.priceList.list ?? [];

export const categoryOf = (line: PriceLine): string => line.cat?.trim() || 'Other';

/** The built-in categories in their order, then the user's own. */
export function byCategory(lines: readonly PriceLine[]): [category: string, lines: PriceLine[]][] {
  const rank = (category: string): number =>
    CATEGORIES.findIndex(({ name }) => name === category) + 1 || CATEGORIES.length + 1;
  return [...groupBy(lines, categoryOf)].sort(([a], [b]) => rank(a) - rank(b));
}

/**
 * Sets the list up, or moves it to another region. A move keeps the user's own prices and doesn't restore deleted lines. If
 * the list is set up on a new device, the same goes for the list of the user's other devices.
 */
export function chooseRegion(region: Region): void {
  const before = db.priceList.region;
  startSetting('priceList', prices => void (prices.region = region));
  fillSetting('priceList', prices => {
    prices.list = prices.list?.map(line => movedToRegion(line, before, region)) ?? seedLines(region);
  });
}

export function addPriceLine(line: Omit<PriceLine, 'id'>): void {
  changeSetting('priceList', prices => void (prices.list ??= []).push({ ...line, id: uid() }));
}

/** Edits a line as it is stored now. Returns false if it was deleted meanwhile. */
export const changePriceLine = (id: string, change: (line: PriceLine) => void): boolean =>
  priceLines().some(line => line.id === id) &&
  changeSetting('priceList', ({ list }) => list?.filter(line => line.id === id).forEach(change));

export function removePriceLine(id: string): void {
  changeSetting('priceList', prices => void (prices.list &&= prices.list.filter(line => line.id !== id)));
}

/** Day rates for the shoot itself start at the booking's number of shoot days. Everything else starts at 1. */
export function startingQty(line: PriceLine, booking: Booking): number {
  const onShootDays = CATEGORIES.some(category => category.name === line.cat && 'onShootDays' in category);
  return onShootDays && line.unit === 'day' ? shootDaysOf(booking) : 1;
}

export const toDocumentLine = ({ desc = '', unit = '', price = '' }: PriceLine, qty: number): MoneyLine => ({
  id: uid(),
  desc,
  qty,
  unit,
  price,
});
