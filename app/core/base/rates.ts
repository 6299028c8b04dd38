/** Formats money, and parses crew rates, including those typed as free text. */

interface RateReading {
  /**
   * Empty when no amount could be read, which keeps "unknown" apart from a rate of 0.
   */
  amount: number | '';
  hourly: boolean;
}

/** A crew member, or someone hired for one booking. */
export interface Rated {
  rate?: number | string;
  rateUnit?: string;
  notes?: string;
}

const whole = new Intl.NumberFormat(undefined, { maximumFractionDigits: 0 });

export function money(amount: unknown, sign = '$'): string {
  // `Number(null)` is 0, so a missing amount has to become NaN to show as a dash.
  const value = amount == null ? NaN : Number(amount);
  if (!Number.isFinite(value)) return '—';
  return sign + whole.format(Math.abs(value) < 0.5 ? 0 : value); // never minus zero
}

/**
 * The grouped form is tried first: the second form alone would read "1.200,50" as 1. The final
 * lookahead stops a match from ending in the middle of a run of digits.
 */
const NUMBER = /\d{1,3}(?:[.,\s]\d{3})+(?:[.,]\d{1,2})?(?!\d)|\d+(?:[.,]\d{1,2})?(?!\d)/g;
/**
 * The lookahead keeps the "k" of "kr" from multiplying by 1000.
 */
const THOUSAND = /^k(?![a-z\d])/i;
/** Matches a currency written between the number and the unit, as in "55 €/hour". */
const CURRENCY = /^\s*(?:\p{Sc}|(?:kr|eur|usd|gbp|aud|cad|nzd|chf|sek|nok|dkk)(?![a-z\d]))/iu;
/**
 * Group 1 holds a unit after "/", "per", "a", "an" or "each"; group 2 holds "hourly", "daily" or
 * "weekly". Only one of them is set.
 */
const RATE_UNIT =
  /^\s*(?:(?:\/|\b(?:per|an|a|each)\b)\s*(hours?|hrs?|h|days?|d|weeks?|wk)(?![a-z\d])|(hourly|daily|weekly)(?![a-z\d]))/i;
const COUNT = /^\s*(?:hours?|hrs?|h|days?|d|weeks?|wk|people|persons?|crew)(?![a-z\d])/i;
/**
 * Matches text that is nothing but one amount with an optional unit, such as "US$1,200 per day.".
 * A second price or a remark makes it fail.
 */
const PLAIN_RATE =
  /^[^\d]{0,3}\d[\d., ]*(?:k(?![a-z\d]))? ?(?:\/|per|an?|each)? ?(?:hours?|hrs?|h|days?|d|hourly|daily)? ?\.?$/i;

/**
 * A separator with one or two digits after it at the end is the decimal mark, and others are
 * grouping: "1.200,50" gives 1200.5, "12.345" gives 12345.
 */
function toNumber(text: string): number {
  const decimals = /[.,](\d{1,2})$/.exec(text);
  const digits = (part: string): string => part.replace(/\D/g, '');
  return decimals ? Number(`${digits(text.slice(0, decimals.index))}.${decimals[1]}`) : Number(digits(text));
}

/**
 * Collects the first amount for each kind of unit, then prefers a daily one, then one without a
 * unit, then an hourly one. "OT $60/hr, $500 per day" stores h = 60 and d = 500, and returns 500
 * as a daily rate. A weekly amount is stored under "w" but not returned, so text with nothing else
 * gives an empty amount.
 */
export function parseRate(text: string): RateReading {
  const found = new Map<string, number>();
  for (const match of text.matchAll(NUMBER)) {
    let value = toNumber(match[0]);
    // The cut at 60 characters limits the work per number in very long text.
    let after = text.slice(match.index + match[0].length, match.index + match[0].length + 60);
    if (THOUSAND.test(after)) {
      value *= 1000;
      // Without the "k", the unit in "1k/day" is next to the number, where the pattern expects it.
      after = after.slice(1);
    }
    const unit = RATE_UNIT.exec(after.replace(CURRENCY, ''));
    // In "2 days at 450", the 2 is a count and not a price.
    if (!unit && COUNT.test(after)) continue;
    // The first letter is enough to join spellings: "hrs" and "hourly" both become "h".
    const per = unit ? (unit[1] ?? unit[2] ?? '').charAt(0).toLowerCase() : 'none';
    if (!found.has(per)) found.set(per, value);
  }
  const hourly = !found.has('d') && !found.has('none') && found.has('h');
  const amount = found.get('d') ?? found.get('none') ?? found.get('h');
  return amount !== undefined && Number.isFinite(amount) ? { amount, hourly } : { amount: '', hourly: false };
}

const unitOf = (record: Rated | null | undefined): 'day' | 'hour' | undefined =>
  record?.rateUnit === 'day' || record?.rateUnit === 'hour' ? record.rateUnit : undefined;
const blankRate = (rate: unknown): boolean => rate == null || rate === '';

/**
 * Numeric text such as "450" passes too. The blank check is needed because `Number('')` is 0.
 */
export const hasUnit = (record: Rated | null | undefined): boolean =>
  !!unitOf(record) && !blankRate(record?.rate) && Number.isFinite(Number(record?.rate));

export function personRate(record: Rated | string | null | undefined): RateReading {
  if (typeof record === 'string') return parseRate(record);
  const hourly = unitOf(record) === 'hour';
  if (hasUnit(record)) return { amount: Number(record?.rate), hourly };
  // Keeps the chosen unit while the amount is empty, where parsing would fall back to daily.
  if (unitOf(record) && blankRate(record?.rate)) return { amount: '', hourly };
  return parseRate(String(record?.rate ?? ''));
}

export function rateText(record: Rated | string | null | undefined, sign = '$'): string {
  if (typeof record === 'string') return record.trim();
  if (!hasUnit(record)) return String(record?.rate ?? '').trim();
  const amount = Number(record?.rate);
  // Whole amounts stay short and others get two decimals: 450 gives "450", 55.5 gives "55.50".
  return `${sign}${Number.isInteger(amount) ? amount : amount.toFixed(2)}/${record?.rateUnit}`;
}

/** Returns the free-text rate of a record saved before rates had a unit. */
export const typedRate = (record: Rated | null | undefined): string =>
  !hasUnit(record) && typeof record?.rate === 'string' ? record.rate.trim() : '';

/** Returns the amount and unit for the form, parsing a free-text rate if necessary. */
export function rateValues(record: Rated | null | undefined): { rate: number | ''; rateUnit: string } {
  const { amount, hourly } = personRate(record);
  return { rate: amount, rateUnit: hourly ? 'hour' : 'day' };
}

export function typedRateHint(record: Rated | null | undefined): string {
  const typed = typedRate(record);
  if (!typed) return '';
  const next =
    personRate(record).amount === ''
      ? 'It stays as it is until an amount replaces it. '
      : 'The amount and unit read from it are filled in; anything more it said goes into the notes when you save. ';
  return `Typed before: “${typed}”. ${next}`;
}

/** Returns the values to save for a record with a free-text rate, keeping whatever else that text said. */
export function keepTypedRate<T extends Rated>(stored: Rated | null | undefined, values: T): T {
  const typed = typedRate(stored);
  if (!typed) return values;
  // The text is stored again without the form's unit. With one, text such as "450" would pass
  // `hasUnit` and no longer count as typed.
  if (blankRate(values.rate)) {
    const { rateUnit, ...rest } = values;
    return { ...rest, rate: typed } as T;
  }
  const notes = values.notes ?? '';
  // The pattern allows single spaces only, so runs of whitespace are collapsed first. The notes
  // check prevents a second copy on later saves.
  if (PLAIN_RATE.test(typed.replace(/\s+/g, ' ')) || notes.includes(typed)) return values;
  return { ...values, notes: [notes, `Rate as typed: ${typed}`].filter(Boolean).join('\n') };
}
