/** The settings that all quotes and invoices share. They are synced with the data. */
import { changeSetting, db } from '../../core/store/database';
import type { Billing, PayMethod } from '../../core/store/model';
import { currency } from '../../core/store/queries';
import { knownCode } from '../document/currencies';
import { methodsOf } from '../document/pay-methods';
import { isTypedNumber } from './figures';
import { isStandardTerms, standardTerms } from './terms';

export type BillingSettings = Required<Billing>;

const DEFAULTS = {
  quotePrefix: 'Q-',
  invoicePrefix: 'INV-',
  nextQuote: 1,
  nextInvoice: 1,
  taxLabel: 'VAT',
  taxRate: 0,
  validDays: 30,
  dueDays: 14,
  terms: standardTerms(14),
  payment: '',
  dayRate: '',
  hourRate: '',
  overtimeRate: '',
  kitRate: '',
  currencyCode: '',
  payMethods: null,
  paypalMe: '',
  venmo: '',
  cashtag: '',
  payLink: '',
  payLinkLabel: '',
  upi: '',
  accountName: '',
  iban: '',
  bic: '',
} satisfies Omit<BillingSettings, 'updatedAt'>;

export function billing(): BillingSettings {
  const settings = { ...DEFAULTS, ...db.billing };
  return isStandardTerms(settings.terms)
    ? { ...settings, terms: standardTerms(daysToPay(settings)) }
    : settings;
}

/** How many days after its date a new invoice falls due. 0 means on receipt. */
export const daysToPay = ({ dueDays }: BillingSettings): number =>
  isTypedNumber(dueDays) && Number(dueDays) >= 0 ? Number(dueDays) : DEFAULTS.dueDays;

/** Stores the defaults too, so that changing one in a later version doesn't change a user's terms. */
export const setBilling = (patch: Partial<Billing>): boolean =>
  changeSetting('billing', stored => Object.assign(stored, billing(), patch), DEFAULTS);

export const payMethods = (): readonly PayMethod[] => methodsOf(billing());

/** The ISO 4217 code for Pay links. Empty if none is chosen and the currency sign doesn't tell. */
export const paymentCurrency = (): string => billing().currencyCode || knownCode(currency());
