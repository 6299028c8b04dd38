/** The "Quotes & invoices" panel in Settings. Each input saves when it is left. */
import { h, type Attributes } from '../../../core/base/element';
import { rateText } from '../../../core/base/rates';
import { count, joinWithDots } from '../../../core/base/text';
import { currency, inMoney } from '../../../core/store/queries';
import { button, labelled } from '../../../core/ui/components';
import { toast } from '../../../core/ui/messages';
import { marksInText } from '../../../core/ui/marks';
import { settingsLink } from '../../../core/ui/place-link';
import { storedText } from '../../../core/ui/redraw';
import { saveWhenLeft } from '../../../core/ui/save-when-left';
import type { SettingsPanel } from '../../../core/ui/settings-section';
import { CURRENCIES } from '../../document/currencies';
import { billing, paymentCurrency, payMethods, setBilling, type BillingSettings } from '../billing';
import '../money.css';
import { editPrices } from '../price-list';
import { payMethodsList } from './pay-methods-list';

/**
 * The settings that a single input can edit. `payMethods` is a list with an editor of its own, and
 * `updatedAt` isn't for the user to type.
 */
type Key = Exclude<keyof BillingSettings, 'payMethods' | 'updatedAt'>;

/**
 * Builds a fresh panel from the settings as stored now, so calling it again is how the panel is
 * redrawn. The limits on the number inputs differ for a reason: a document number or a quote's
 * validity starts at 1, while an invoice may be due in 0 days, that is, on receipt.
 */
export const billingPanel = (): HTMLElement =>
  h(
    'div',
    { class: 'stack billing-panel' },
    h(
      'p',
      { class: 'muted' },
      'Your rates price the lines that Zarn suggests. Each crew member’s rate is on their own card (an hourly rate counts a standard day’s hours per shoot day). Your name, business, phone and email come from ',
      settingsLink('Profile'),
      '.',
    ),
    grid(
      numberInput('dayRate', `Day rate (${currency().trim()})`),
      numberInput('hourRate', `Hour rate for editing (${currency().trim()})`),
      numberInput('overtimeRate', `Overtime hour rate (${currency().trim()})`),
      numberInput('kitRate', `Equipment package per day (${currency().trim()})`),
    ),
    grid(
      textInput('taxLabel', 'Tax name'),
      numberInput('taxRate', 'Tax rate (%)'),
      textInput('quotePrefix', 'Quote number prefix'),
      numberInput('nextQuote', 'Next quote number', wholeFrom(1)),
      textInput('invoicePrefix', 'Invoice number prefix'),
      numberInput('nextInvoice', 'Next invoice number', wholeFrom(1)),
      numberInput('validDays', 'Quotes valid for (days)', wholeFrom(1)),
      numberInput('dueDays', 'Invoices due in (days)', wholeFrom(0)),
    ),
    textInput('terms', 'Payment terms (on every invoice)', h('textarea', { rows: 2 })),
    h('h3', null, 'Price list'),
    h(
      'p',
      { class: 'muted' },
      marksInText(
        'The lines you charge again and again. Pick them into a quote or invoice with “＋ From the price list”. It starts from typical freelance rates where you work.',
      ),
    ),
    h(
      'div',
      null,
      button('🏷 Edit the price list', editPrices, 'price-list-btn', { 'data-fk': 'price-list' }),
    ),
    h('h3', null, 'Getting paid'),
    h(
      'p',
      { class: 'muted' },
      'Each way that has a link puts a Pay button with the balance on your invoices, and on the client’s link. The others print as instructions. Bank details with an IBAN get a QR code that banking apps scan. The invoice number is always the reference.',
    ),
    currencyChoice(),
    payMethodsList(),
    textInput(
      'payment',
      'How to pay, in your own words (printed on every invoice)',
      h('textarea', { rows: 2 }),
    ),
  );

/**
 * Hands over `state` and `billingPanel` as functions, so the heading and the panel read the
 * settings when they are drawn, not when this module loads.
 */
export const panels: SettingsPanel[] = [{ title: 'Quotes & invoices', state, draw: billingPanel }];

/**
 * Sums up the panel in one line. The day rate comes first and the hour rate stands in when there
 * is none: an hour rate of 62.5 and one payment method give "$62.50/hour · 1 way to pay".
 */
function state(): string {
  const { dayRate, hourRate } = billing();
  const day = inMoney(dayRate);
  const rate = day ? `${day} a day` : rateText({ rate: hourRate, rateUnit: 'hour' }, currency());
  const ways = payMethods().length;
  // With no payment methods `ways` is 0, which adds nothing to the line. If there is no rate
  // either, the line is empty and the fallback text appears.
  return joinWithDots(rate, ways && count(ways, 'way to pay', 'ways to pay')) || 'No rates yet';
}

const grid = (...inputs: HTMLElement[]): HTMLElement => h('div', { class: 'grid2' }, inputs);

/**
 * Limits for whole numbers. The browser counts steps from `min`, so with a step of 1 a value such
 * as 2.5 is invalid.
 */
const wholeFrom = (min: number): Attributes<'input'> => ({ min, step: 1, inputMode: 'numeric' });

/**
 * Stores the text as typed, without a check. A caller can pass a textarea in place of the default
 * one-line input.
 */
function textInput(
  key: Key,
  label: string,
  input: HTMLInputElement | HTMLTextAreaElement = h('input', { type: 'text', autocomplete: 'off' }),
): HTMLElement {
  input.value = String(billing()[key]);
  input.dataset.fk = `billing:${key}`;
  return labelled(
    label,
    saveWhenLeft(input, typed => setBilling({ [key]: typed })),
  );
}

/**
 * `limits` comes after the defaults and so replaces them, for example the minimum of 0 or the free
 * step. `value` comes last, so it is always the stored setting.
 */
function numberInput(key: Key, label: string, limits: Attributes<'input'> = {}): HTMLElement {
  const input = h('input', {
    type: 'number',
    inputMode: 'decimal',
    min: 0,
    step: 'any',
    'data-fk': `billing:${key}`,
    ...limits,
    value: billing()[key],
  });
  const save = (typed: string): void => {
    // Validity has to be tested first: a number input reports text it can't read as '', which
    // would otherwise wipe the setting. An emptied input is stored as '' because `Number('')` is
    // 0, and the two differ: 0 due days means payment on receipt, while '' gives the default of
    // 14.
    if (input.validity.valid) return void setBilling({ [key]: typed === '' ? '' : Number(typed) });
    // The message must be read before the value is put back, because a valid value clears it.
    toast(`${label}: ${input.validationMessage}`);
    input.value = String(billing()[key]);
    // Keeps the text remembered for this input in step with the restored value, instead of the
    // refused one.
    storedText.set(input, input.value);
  };
  return labelled(label, saveWhenLeft(input, save));
}

/**
 * Unlike the other inputs, this one saves as soon as a choice is made. If the current currency
 * matches no listed code, no option is marked and the browser shows the first, whose empty value
 * leaves the currency out.
 */
function currencyChoice(): HTMLElement {
  const chosen = paymentCurrency();
  // The handler names `select` inside its own initialiser. That works because it runs only after a
  // change, and it is why the type is written out.
  const select: HTMLSelectElement = h(
    'select',
    { 'data-fk': 'billing:currencyCode', onchange: () => setBilling({ currencyCode: select.value }) },
    h('option', { value: '' }, 'Not listed: leave the currency out'),
    CURRENCIES.map(({ code, sign }) =>
      h('option', { value: code, selected: code === chosen }, `${code} ${sign.trim()}`),
    ),
  );
  return labelled(
    'Currency for payment links',
    select,
    'PayPal links carry this currency. With none chosen, PayPal asks in your account’s own.',
  );
}
