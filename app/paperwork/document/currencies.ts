/** The currencies that Pay links can ask in, and which one a currency sign stands for. */

/** Each sign is written as the profile would hold it, some with a trailing space. */
export const CURRENCIES: readonly { code: string; sign: string }[] = Object.entries({
  USD: '$',
  EUR: '€',
  GBP: '£',
  AUD: 'A$',
  CAD: 'C$',
  NZD: 'NZ$',
  CHF: 'CHF ',
  SEK: 'kr ',
  NOK: 'kr ',
  DKK: 'kr ',
  JPY: '¥',
  INR: '₹',
  ZAR: 'R',
  SGD: 'S$',
  HKD: 'HK$',
  MXN: 'MX$',
  BRL: 'R$',
  PLN: 'zł ',
  CZK: 'Kč ',
  AED: 'AED ',
}).map(([code, sign]) => ({ code, sign }));

/** Reversed so that the first currency with a sign wins: "kr" is SEK. */
const BY_SYMBOL = new Map(CURRENCIES.map(({ code, sign }) => [sign.trim(), code] as const).reverse());

/** Other common spellings, in capitals. */
const WRITTEN = new Map(Object.entries({ US$: 'USD', AU$: 'AUD', CA$: 'CAD', NZ$: 'NZD' }));

/** Returns "" for an unknown sign: a wrong guess would ask the client for the wrong currency. */
export function knownCode(sign: string | undefined): string {
  const typed = (sign ?? '').trim();
  const capitals = typed.toUpperCase();
  const isCode = CURRENCIES.some(({ code }) => code === capitals);
  return BY_SYMBOL.get(typed) ?? WRITTEN.get(capitals) ?? (isCode ? capitals : '');
}
