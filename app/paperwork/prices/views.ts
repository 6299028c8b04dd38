/** The pieces that the price list's editor and picker share. */
import { h, nodes, type Child } from '../../core/base/element';
import { amountOf } from '../../core/base/amount';
import { count } from '../../core/base/text';
import { changeSetting, db, subscribe } from '../../core/store/database';
import type { PriceLine } from '../../core/store/model';
import { blockCard, rowButton } from '../../core/ui/block';
import { button, fold, keepFoldOpen, pill } from '../../core/ui/components';
import { toast } from '../../core/ui/messages';
import { redrawKeeping } from '../../core/ui/redraw';
import { sheet, type Sheet, type SheetOptions } from '../../core/ui/sheet';
import { CURRENCIES, knownCode } from '../document/currencies';
import { fmtPrice } from '../document/format';
import { byCategory, chooseRegion, priceLines } from './price-list';
import { RATES, type Region } from './rates';
import { CATEGORIES, hasTypicalPrice, isRegion, REGION_NAMES } from './seed-lines';
import './prices.css';

export const ownCurrencySign = (): string => db.profile.currency || '$';

export const regionSign = (region: Region): string =>
  CURRENCIES.find(({ code }) => code === RATES[region].code)?.sign ?? '';

/** "£600", "£0.55" or "£0.725": whole amounts have no decimals, to keep the list short. */
export const shortAmount = (amount: unknown, sign: string): string =>
  Number.isInteger(amountOf(amount)) ? sign + amountOf(amount).toLocaleString() : fmtPrice(amount, sign);

/** "£600 / day". */
export function priceText({ price = '', unit }: PriceLine): string {
  if (price === '') return 'No price';
  return shortAmount(price, ownCurrencySign()) + (!unit ? '' : unit === 'each' ? ' each' : ` / ${unit}`);
}

/** Opens a sheet that renders again whenever the price list or the currency sign changes, also in another window. */
export function liveSheet(title: string, content: () => Child[], options?: SheetOptions): Sheet {
  const state = (): string => JSON.stringify([db.priceList, ownCurrencySign()]);
  let shown = state();
  const stop = subscribe(() => {
    if (shown === state() || !body) return;
    shown = state();
    redrawKeeping(body, () => body.replaceChildren(...nodes(content())));
    // The region buttons disappear once one is chosen, and would take the focus with them.
    if (document.activeElement === document.body) opened.el.focus();
  });
  const opened = sheet(title, content(), { ...options, onClose: stop });
  const body = opened.el.querySelector<HTMLElement>('.sheet-body');
  return opened;
}

export const regionButtons = (onChoose: (region: Region) => void): HTMLElement =>
  blockCard(
    (Object.keys(RATES) as Region[]).map(region =>
      rowButton(
        `region:${region}`,
        () => onChoose(region),
        h('b', null, REGION_NAMES[region]),
        region === db.priceList.region && pill('Chosen', 'ok'),
        h(
          'span',
          { class: 'muted small' },
          `${RATES[region].code} · a shoot day is typically ${shortAmount(RATES[region].items.shoot_day[1], regionSign(region))}`,
        ),
      ),
    ),
  );

/** The content of either sheet until the list is set up. */
export const priceListSetUp = (): HTMLElement =>
  h(
    'div',
    { class: 'stack' },
    h(
      'p',
      null,
      'Where do you work? Your price list starts from typical freelance rates there, and you can change any price to your own. If your country isn’t listed, choose the closest.',
    ),
    regionButtons(chooseRegion),
  );

/** Prices are bare numbers, so euro rates would go on a quote as dollars if the profile still has its default sign. */
export function currencyWarning(): HTMLElement | null {
  const { region } = db.priceList;
  if (!isRegion(region)) return null;
  const { code } = RATES[region];
  const fits =
    knownCode(ownCurrencySign()) === code ||
    (ownCurrencySign().trim() === '$' && regionSign(region).endsWith('$'));
  if (fits || !priceLines().some(line => hasTypicalPrice(line, region))) return null;
  const sign = regionSign(region);
  return h(
    'div',
    { class: 'warn mild small' },
    h(
      'p',
      null,
      `The typical rates are in ${code}, but your documents show “${ownCurrencySign().trim()}”, and nothing is converted.`,
    ),
    button(`Use ${sign.trim()}`, () => useSign(sign), 'small', { 'data-fk': 'prices:sign' }),
  );
}

function useSign(sign: string): void {
  changeSetting('profile', profile => void (profile.currency = sign));
  toast(`Your documents now show ${sign.trim()}`);
}

/** One fold per category. `open` holds the categories that are unfolded. */
export const categoryFolds = (open: Set<string>, row: (line: PriceLine) => HTMLElement): HTMLElement =>
  h(
    'div',
    { class: 'price-list' },
    byCategory(priceLines()).map(([category, lines]) => {
      const icon = CATEGORIES.find(({ name }) => name === category)?.icon ?? '🏷️';
      return keepFoldOpen(fold(category, icon, count(lines.length, 'line'), lines.map(row)), open, category);
    }),
  );

/** The categories that are unfolded when a sheet opens: the first one. */
export const initiallyOpen = (): Set<string> =>
  new Set([byCategory(priceLines())[0]?.[0] ?? CATEGORIES[0].name]);
