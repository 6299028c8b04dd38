/** Pay buttons: addresses that open a payment service with the amount and the invoice number filled in. */
import { amountOf } from '../../core/base/amount';
import { encode } from '../../core/base/links';
import { PAY_HOSTS } from '../../core/settings';
import type { PayMethod } from '../../core/store/model';
import { r2 } from './calc';
import { methodsOf, payTexts, trimmed, type PayRecord } from './pay-methods';
import type { ButtonPayId } from './pay-types';

export interface PayContext {
  amount?: number;
  /** ISO 4217 code, or "" if unknown. If omitted, each service's own currency. */
  code?: string;
  /** The invoice number. */
  reference?: string;
  payee?: string;
}

export interface PayButton {
  /** The method's type. */
  id: string;
  label: string;
  /** The site that the button opens. Empty if the label names the service. */
  host: string;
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
    link: 'Pay online',
  } satisfies Record<ButtonPayId, string>),
);

/** Whether methods of this type put a Pay button on the invoice. */
export const hasButton = (type: string): boolean => DEFAULT_LABEL.has(type);

const labelFor = ({ label, type = '' }: PayMethod): string =>
  trimmed(label) || (DEFAULT_LABEL.get(type) ?? 'Pay online');

/** An amount as payment services read it: "1250.00". */
export const amountStr = (amount: unknown): string => r2(amountOf(amount)).toFixed(2);

/** The names that a label can carry, and the hosts that each may lead to. A UPI address has no host. */
const NAMES: [name: RegExp, host: RegExp][] = [
  [/pay\s?pal/i, /^(www\.)?paypal\.(com|me)$/],
  [/venmo/i, /^(account\.)?venmo\.com$/],
  [/cash\s?app/i, /^cash\.app$/],
  [/revolut/i, /^(\w+\.)?revolut\.(com|me)$/],
  [/monzo/i, /^monzo\.(com|me)$/],
  [/\bwise\b/i, /^wise\.com$/],
  [/stripe/i, /^(\w+\.)?stripe\.com$/],
  [/\bsquare\b/i, /^(square\.link|([\w-]+\.)?(squareup\.com|square\.site))$/],
  [/\bupi\b/i, /^$/],
];

export const payLinks = (pay: PayRecord, context: PayContext): PayButton[] =>
  methodsOf(pay).flatMap(method => {
    const href = linkFor(method, context);
    if (!href || href.length > MAX_HREF_LENGTH) return [];
    const qr = method.type === 'upi' ? 'Scan with any UPI app' : '';
    return { id: method.type ?? '', ...honestLabel(labelFor(method), href), href, qr };
  });

/** Anyone can make an invoice link, and a button that says "Pay with PayPal" must not open another site. */
function honestLabel(label: string, href: string): Pick<PayButton, 'label' | 'host'> {
  const host = hostOf(href);
  const named = NAMES.filter(([name]) => name.test(label));
  if (named.some(([, hosts]) => !hosts.test(host))) return { label: 'Pay online', host };
  return { label, host: named.length ? '' : host };
}

/** Whether a document in this currency lists any way to pay. */
export const hasPay = (pay: PayRecord, code?: string): boolean =>
  payLinks(pay, { amount: 1, code }).length > 0 || payTexts(pay).length > 0;

/** A service where users have a pay page of their own. */
interface Service {
  /** How the page's address begins, up to the username. */
  start: RegExp;
  /** Whether the service can ask for this currency. */
  takes: (code: string) => boolean;
  /** The service works in one country, so a client who owes another currency can't pay with it at all. */
  domestic?: true;
  /** @param amount empty if the service can't take the currency, and the client has to type an amount */
  link: (username: string, amount: string, code: string, reference: string) => string;
}

const SERVICES = new Map<string, Service>(
  Object.entries({
    paypal: {
      start: /^(paypal\.me|(paypal\.com\/)?paypalme)\//i,
      takes: code => !/^(AED|INR|ZAR)$/.test(code),
      link: (username, amount, code) =>
        `${PAY_HOSTS.paypal}/${username}${amount && `/${amount}${/^[A-Z]{3}$/.test(code) ? code : ''}`}`,
    },
    venmo: {
      // The link in Venmo's own QR code, "/code?user_id=…", holds no username.
      start: /^venmo\.com\/(u\/|(?!code\?))/i,
      takes: code => code === 'USD',
      domestic: true,
      link: (username, amount, _, reference) =>
        `${PAY_HOSTS.venmo}/${username}?txn=pay${amount && `&amount=${amount}`}&note=${reference}`,
    },
    cashapp: {
      start: /^cash\.app\/(?=\$)/i,
      takes: code => code === 'USD',
      domestic: true,
      link: (username, amount) => `${PAY_HOSTS.cashapp}/$${username}${amount && `/${amount}`}`,
    },
    revolut: {
      // "/p/…" is a single request for money.
      start: /^revolut\.me\/(?!p\/)/i,
      takes: () => false,
      link: username => `${PAY_HOSTS.revolut}/${username}`,
    },
    monzo: {
      start: /^monzo\.me\//i,
      takes: code => code === 'GBP',
      domestic: true,
      link: (username, amount, _, reference) =>
        `${PAY_HOSTS.monzo}/${username}${amount && `/${amount}`}?d=${reference}`,
    },
  } satisfies Record<string, Service>),
);

/** Returns "" for a method that has no link or can't take the currency, or whose value can't make a link. */
export function linkFor({ type = '', value: typed }: PayMethod, context: PayContext = {}): string {
  const value = trimmed(typed);
  const amount = amountStr(context.amount);
  const reference = encode(context.reference ?? '');
  const service = SERVICES.get(type);
  if (service) {
    const { code } = context;
    if (code && service.domestic && !service.takes(code)) return '';
    const username = usernameIn(value, service.start);
    // A service reads an amount in its own currency: £1,250 would become $1,250.
    const asked = code === undefined || service.takes(code) ? amount : '';
    return username && service.link(username, asked, code ?? 'USD', reference);
  }
  if (type === 'upi') return value && (context.code || 'INR') === 'INR' ? upiLink(value, context) : '';
  if (!hasButton(type)) return '';
  return webLink(value.replace(/\{amount\}/gi, amount).replace(/\{reference\}/gi, reference));
}

/** UPI pays in rupees only. If the currency isn't known, the link has no amount, and the client types it. */
function upiLink(id: string, { amount, code = 'INR', payee, reference = '' }: PayContext): string {
  const asked = code === 'INR' ? `&am=${amountStr(amount)}` : '';
  return `upi://pay?pa=${encode(id)}&pn=${encode(trimmed(payee) || 'Payee')}${asked}&cu=INR&tn=${encode(reference)}`;
}

/** Returns "" unless the text is a web address. Removes a login, which can disguise the host: "https://paypal.com@…". */
function webLink(text: string): string {
  const link = text.replace(/^(https?:\/\/)[^/?#\\]*@/i, '$1');
  return hostOf(link) && link;
}

/** Returns "" if the text isn't a web address. */
function hostOf(link: string): string {
  try {
    return /^https?:\/\//i.test(link) ? new URL(link).host : '';
  } catch {
    return '';
  }
}

/**
 * Finds the username in "@ana", "paypal.me/ana/25" or "https://venmo.com/u/ana?x=1". Returns "" for any other address:
 * the path of "paypal.com/checkoutnow" could be a stranger's username.
 */
function usernameIn(value: string, start: RegExp): string {
  const address = value.replace(/^(https?:\/\/)?((www|account)\.)?/i, '');
  const name = start.test(address) ? address.replace(start, '').split(/[/?#]/, 1)[0] : value;
  return /^[@$]?([\w.-]+)\/?$/.exec(name ?? '')?.[1] ?? '';
}
