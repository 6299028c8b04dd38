/** Pay buttons: addresses that open a payment service with the amount and the invoice number filled in. */
import { amountOf } from '../../core/base/rates';
import { PAY_HOSTS } from '../../core/settings';
import type { PayMethod } from '../../core/store/model';
import { r2 } from './calc';
import { methodsOf, payTexts, trimmed, type PayRecord } from './pay-methods';

export interface PayContext {
  amount?: number;
  /** ISO 4217 code. "" leaves the currency to the payment service; "USD" if omitted. */
  code?: string;
  /** The invoice number. */
  reference?: string;
  payee?: string;
}

export interface PayButton {
  /** The method's type. */
  id: string;
  label: string;
  href: string;
  /** The caption of a QR code that holds `href`. Empty if the button has no code. */
  qr: string;
}

/** Real payment URLs are shorter. A hostile invoice link could repeat "{reference}" to build a URL of megabytes. */
const MAX_HREF_LENGTH = 2000;

const DEFAULT_LABEL = new Map(
  Object.entries({
    paypal: 'Pay with PayPal',
    venmo: 'Pay with Venmo',
    cashapp: 'Pay with Cash App',
    revolut: 'Pay with Revolut',
    monzo: 'Pay with Monzo',
    upi: 'Pay with UPI',
    stripe: 'Pay by card',
    square: 'Pay by card',
    wise: 'Pay with Wise',
  }),
);

export const labelFor = ({ label, type = '' }: PayMethod): string =>
  trimmed(label) || (DEFAULT_LABEL.get(type) ?? 'Pay online');

/** An amount as payment services read it: "1250.00". */
export const amountStr = (amount: unknown): string => r2(amountOf(amount)).toFixed(2);

export const payLinks = (pay: PayRecord, context: PayContext): PayButton[] =>
  methodsOf(pay)
    .map(method => ({
      id: method.type ?? '',
      label: labelFor(method),
      href: linkFor(method, context),
      qr: method.type === 'upi' ? 'Scan with any UPI app' : '',
    }))
    .filter(({ href }) => href && href.length <= MAX_HREF_LENGTH);

/** Whether any way to get paid is set up. */
export const hasPay = (pay: PayRecord): boolean =>
  payLinks(pay, { amount: 1 }).length > 0 || payTexts(pay).length > 0;

/** Returns "" for a method that has no link, or whose value can't make one. */
export function linkFor(method: PayMethod, context: PayContext = {}): string {
  const value = trimmed(method.value);
  if (!value) return '';
  const { code = 'USD' } = context;
  const amount = amountStr(context.amount);
  const reference = encode(context.reference ?? '');
  const handle = encode(handleOf(value));
  switch (method.type) {
    case 'paypal':
      return handle && `${PAY_HOSTS.paypal}/${handle}/${amount}${/^[A-Z]{3}$/.test(code) ? code : ''}`;
    case 'venmo':
      return handle && `${PAY_HOSTS.venmo}/${handle}?txn=pay&amount=${amount}&note=${reference}`;
    case 'cashapp':
      return handle && `${PAY_HOSTS.cashapp}/$${handle}/${amount}`;
    case 'revolut':
      return handle && `${PAY_HOSTS.revolut}/${handle}`;
    case 'monzo':
      return handle && `${PAY_HOSTS.monzo}/${handle}/${amount}?d=${reference}`;
    case 'upi':
      return upiLink(value, context);
    case 'stripe':
    case 'square':
    case 'wise':
    case 'link':
      return /^https?:\/\//i.test(value)
        ? value.replace(/\{amount\}/gi, amount).replace(/\{reference\}/gi, reference)
        : '';
    default:
      return '';
  }
}

export const upiLink = (id: string, { amount, payee, reference = '' }: PayContext): string =>
  `upi://pay?pa=${encode(id)}&pn=${encode(trimmed(payee) || 'Payee')}&am=${amountStr(amount)}&cu=INR&tn=${encode(reference)}`;

/** The username in whatever the user pasted: "@ana", "paypal.me/ana/25" or "https://venmo.com/u/ana?x=1". */
function handleOf(value: string): string {
  const [address = ''] = value.split(/[?#]/, 1);
  const parts = address
    .replace(/^https?:\/\//i, '')
    .split('/')
    .filter(Boolean);
  // Usernames can contain dots too, so without a scheme only a dotted part that has a path after it is a host.
  if (/^https?:\/\//i.test(address) || (parts.length > 1 && parts[0]?.includes('.'))) parts.shift();
  if (parts.length > 1 && /^(paypalme|u)$/i.test(parts[0] ?? '')) parts.shift();
  return trimmed(parts[0]).replace(/^[@$]/, '');
}

/** `encodeURIComponent` throws on a lone surrogate, which text that was cut inside an emoji ends with. */
const encode = (text: string): string => encodeURIComponent(text.replace(/\p{Surrogate}/gu, ''));
