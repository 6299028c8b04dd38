/** Amounts and dates as documents show them. */
import { ISO_DAY, fmtDate, parseISO } from '../../core/base/dates';
import { amountOf } from '../../core/base/amount';

export interface Formats {
  amount: (amount: unknown, sign?: string) => string;
  /** The price of one unit. It keeps fractions of a cent, as in "$0.725" a mile, so that the client can check the sum. */
  price: (price: unknown, sign?: string) => string;
  date: (day: string | undefined) => string;
}

const CENTS = { minimumFractionDigits: 2, maximumFractionDigits: 2 };
const PRICE = { minimumFractionDigits: 2, maximumFractionDigits: 4 };

const amountIn =
  (format: Intl.NumberFormat, smallest = 0.005): Formats['amount'] =>
  (amount, sign = '$') => {
    const value = amountOf(amount);
    // The older arithmetic can leave a fraction of a cent, which must not show as "-$0.00".
    return (value <= -smallest ? '-' : '') + sign + format.format(Math.abs(value));
  };

const priceIn = (format: Intl.NumberFormat): Formats['price'] => amountIn(format, 0.00005);

/** "-£1,234.50", in the device's language. Anything that isn't a number counts as 0. */
export const fmt = amountIn(new Intl.NumberFormat(undefined, CENTS));

/** "£0.55" or "£0.725". */
export const fmtPrice = priceIn(new Intl.NumberFormat(undefined, PRICE));

export const DEVICE_FORMATS: Formats = { amount: fmt, price: fmtPrice, date: fmtDate };

/** Whether every letter in the text is Latin. */
export const isLatin = (text: string): boolean => !/(?!\p{Script=Latin})\p{L}/u.test(text);

/** The PDF fonts are Latin only. Uses the device's language with Latin digits, and English if its months are in another script. */
export function latinFormats(locale?: string): Formats {
  const options = { day: 'numeric', month: 'short', year: 'numeric', numberingSystem: 'latn' } as const;
  const local = new Intl.DateTimeFormat(locale, options);
  const dates = isLatin(local.format(0)) ? local : new Intl.DateTimeFormat('en-GB', options);
  return {
    amount: amountIn(new Intl.NumberFormat(locale, { ...CENTS, numberingSystem: 'latn' })),
    price: priceIn(new Intl.NumberFormat(locale, { ...PRICE, numberingSystem: 'latn' })),
    date: day => (day && ISO_DAY.test(day) ? dates.format(parseISO(day)) : (day ?? '')),
  };
}
