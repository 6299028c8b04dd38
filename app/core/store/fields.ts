/**
 * What a record's fields have to be for a page to draw them. A copy can come from another program, or be altered by
 * hand: an address that is `null`, or a phone number that is a number, must not keep a whole section from opening.
 *
 * What is left out here is gone at the next save. So a field never changes its kind from one version of the app to the next:
 * devices that are behind would take it away. What needs another kind gets another name.
 */
import { shortHash } from '../base/text';
import { isObject } from '../base/value';
import { canon } from './compare';
import type {
  Billing,
  Budget,
  BudgetLine,
  CallSheet,
  ListName,
  MoneyDocument,
  MoneyLine,
  PayMethod,
  Payment,
  PriceLine,
  PriceList,
  RecordOf,
  ScheduleLine,
} from './model';

type Loose = Record<string, unknown>;

/** A list with only the entries that pass, or itself where all do. */
const only = (value: unknown, passes: (entry: unknown) => boolean): unknown => {
  if (!Array.isArray(value)) return undefined;
  return value.every(passes) ? value : value.filter(passes);
};

const text = (value: unknown): string | undefined =>
  typeof value === 'string' ? value : typeof value === 'number' ? String(value) : undefined;

/** What pages take for texts in any line, whatever list it stands in. */
const TEXTS = new Set([
  'name',
  'role',
  'phone',
  'email',
  'text',
  'scene',
  'item',
  'label',
  'stage',
  'date',
  'due',
]);

const inLine = (key: string, value: unknown): unknown =>
  value === null ? undefined : TEXTS.has(key) ? text(value) : value;

/** A line with its texts as texts and without the fields that hold nothing, or itself where all is right. */
function readLine(line: Loose): Loose {
  const fields = Object.entries(line);
  if (fields.every(([key, value]) => inLine(key, value) === value)) return line;
  const read = fields.map(([key, value]) => [key, inLine(key, value)] as const);
  return Object.fromEntries(read.filter(([, value]) => value !== undefined));
}

const linesOf = (value: unknown): Loose[] | undefined => {
  const lines = only(value, isObject) as Loose[] | undefined;
  const read = lines?.map(readLine);
  return read?.every((line, at) => line === lines?.[at]) ? lines : read;
};

/** Each gives the value as it is where it is right, a value that can stand for it, or nothing. */
const KINDS = {
  text,
  amount: (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? value : undefined),
  /** A timestamp, or null where one was cleared. */
  moment: (value: unknown) => (typeof value === 'number' || value === null ? value : undefined),
  ids: (value: unknown) => only(value, entry => typeof entry === 'string'),
  /** Where nothing says something: a break without an end is on. */
  spans: (value: unknown) => only(value, isObject),
  lines: linesOf,
  /**
   * Lines that are found again by their id. Without one, a new line would take the place of the first such line. Every
   * device has to give the same.
   */
  named: (value: unknown) => {
    const lines = linesOf(value);
    return lines?.every(({ id }) => id)
      ? lines
      : lines?.map((line, at) => (line.id ? line : { ...line, id: `line-${at}-${shortHash(canon(line))}` }));
  },
  object: (value: unknown) => (isObject(value) ? value : undefined),
};
type Kind = keyof typeof KINDS;

type Read = (value: unknown) => unknown;
/** The fields of a record by kind. `nested` holds the readers of fields that have a shape of their own. */
type Shape<T> = { [Of in Kind]?: (keyof T)[] } & { nested?: { [Key in keyof T]?: Read } };

const objectOf =
  <T extends object>(shape: Shape<T>): Read =>
  value =>
    isObject(value) ? shaped(shape, value as T) : undefined;

const listOf =
  <T extends object>(kind: 'lines' | 'named', shape: Shape<T>): Read =>
  value => {
    const lines = KINDS[kind](value) as T[] | undefined;
    const read = lines?.map(line => shaped(shape, line));
    return read?.every((line, at) => line === lines?.[at]) ? lines : read;
  };

const moneyDocument = objectOf<MoneyDocument>({
  text: ['number', 'date', 'until', 'due', 'taxLabel', 'notes', 'status'],
  amount: ['taxRate', 'deposit', 'calc'],
  moment: ['sentAt', 'acceptedAt', 'paidAt'],
  nested: {
    lines: listOf<MoneyLine>('named', { text: ['desc', 'unit', 'src'], amount: ['qty', 'price', 'sq'] }),
    payments: listOf<Payment>('named', { text: ['method', 'note'], amount: ['amount'] }),
  },
});

const budget = objectOf<Budget>({
  ids: ['skip'],
  nested: {
    lines: listOf<BudgetLine>('named', {
      text: ['cat', 'desc', 'unit', 'supplier', 'src'],
      amount: ['qty', 'rate', 'actual'],
    }),
  },
});

const callSheet = objectOf<CallSheet>({
  text: ['generalCall', 'lunch', 'wrap', 'attendees', 'weather', 'dress', 'emergency', 'notes', 'sentHash'],
  moment: ['editedAt', 'sentAt', 'sentBoard', 'sentEdited'],
  object: ['include'],
  nested: {
    version: value => (Number.isInteger(value) ? value : undefined),
    schedule: listOf<ScheduleLine>('named', { text: ['time'] }),
  },
});

const payMethods = listOf<PayMethod>('lines', { text: ['type', 'value', 'accountName', 'iban', 'bic'] });

const BILLING: Shape<Billing> = {
  text: [
    'quotePrefix',
    'invoicePrefix',
    'taxLabel',
    'terms',
    'payment',
    'currencyCode',
    'paypalMe',
    'venmo',
    'cashtag',
    'payLink',
    'payLinkLabel',
    'upi',
    'accountName',
    'iban',
    'bic',
  ],
  amount: [
    'nextQuote',
    'nextInvoice',
    'taxRate',
    'validDays',
    'dueDays',
    'dayRate',
    'hourRate',
    'overtimeRate',
    'kitRate',
  ],
  // Null means that the list was never edited.
  nested: { payMethods: value => (value === null ? value : payMethods(value)) },
};

const priceLines = listOf<PriceLine>('named', { text: ['cat', 'desc', 'unit', 'seed'], amount: ['price'] });

const FIELDS: { [Name in ListName]?: Shape<RecordOf<Name>> } = {
  bookings: {
    nested: { quote: moneyDocument, invoice: moneyDocument, budget, callSheet },
    text: [
      'title',
      'client',
      'type',
      'endDate',
      'status',
      'start',
      'end',
      'venueId',
      'address',
      'breakNote',
      'notes',
    ],
    amount: ['breakMinutes'],
    ids: ['crew', 'kits', 'gear'],
    lines: ['editDays', 'stakeholders'],
    named: ['extraChecks', 'hires', 'rentals', 'shots', 'media', 'deliverables', 'licences'],
    object: ['gearQty', 'checks', 'crewStatus', 'crewCall', 'shotImportReview', 'shared'],
  },
  crew: {
    text: ['name', 'role', 'phone', 'email', 'rateUnit', 'link', 'notes'],
    amount: ['rate'],
  },
  gear: {
    text: ['name', 'category', 'serial', 'location', 'purchased', 'warranty', 'firmware', 'notes'],
    amount: ['qty', 'value', 'serviceEvery'],
    named: ['log'],
  },
  insurance: {
    text: ['type', 'provider', 'policy', 'renewal', 'phone', 'claims', 'link', 'notes'],
    amount: ['cover', 'premium'],
  },
  kits: {
    text: ['name', 'description', 'notes'],
    ids: ['gear'],
    object: ['gearQty'],
  },
  venues: {
    text: [
      'name',
      'type',
      'address',
      'mapLink',
      'contact',
      'phone',
      'email',
      'rules',
      'permit',
      'permitNotes',
      'access',
      'parking',
      'hospital',
      'power',
      'checked',
      'notes',
    ],
    object: ['perms'],
  },
  shifts: {
    text: ['date', 'kind', 'note'],
    spans: ['breaks'],
  },
  projectTemplates: {
    text: [
      'name',
      'icon',
      'base',
      'start',
      'end',
      'breakNote',
      'notes',
      'shots',
      'cs_generalCall',
      'cs_lunch',
      'cs_wrap',
      'cs_dress',
      'cs_emergency',
      'instructions',
    ],
    amount: ['breakMinutes'],
    ids: ['kits', 'gear', 'crew'],
    lines: ['deliverables', 'schedule'],
    object: ['gearQty'],
  },
};

/** The record as it is, or a copy without what no page could draw. */
export const readable = <Name extends ListName>(list: Name, record: RecordOf<Name>): RecordOf<Name> =>
  shaped((FIELDS[list] ?? {}) as Shape<RecordOf<Name>>, record);

export const readableBilling = (billing: Billing): Billing => shaped(BILLING, billing);

export const readablePriceList = (prices: PriceList): PriceList => ({
  ...prices,
  list: (priceLines(prices.list) as PriceLine[] | undefined) ?? null,
  region: text(prices.region) ?? '',
});

function shaped<T extends object>({ nested = {}, ...kinds }: Shape<T>, record: T): T {
  const wrong: Loose = {};
  const check = (key: string, read: Read): void => {
    const value = (record as Loose)[key];
    const sound = value === undefined ? value : read(value);
    if (sound !== value) wrong[key] = sound;
  };
  for (const [kind, keys] of Object.entries(kinds) as [Kind, string[]][])
    for (const key of keys) check(key, KINDS[kind]);
  for (const [key, read] of Object.entries(nested) as [string, Read][]) check(key, read);
  if (!Object.keys(wrong).length) return record;
  const fields = Object.entries({ ...record, ...wrong }).filter(([, value]) => value !== undefined);
  return Object.fromEntries(fields) as T;
}
