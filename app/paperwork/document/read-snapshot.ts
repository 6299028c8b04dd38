/** Copies an untrusted value from a link into a snapshot, field by field. */
import { withoutDeceptiveCharacters } from '../../core/base/text';
import { isObject } from '../../core/base/value';
import { linkTooBig } from '../../formats/packed-link';
import type { Snapshot } from './snapshot';

type Fields = Record<string, unknown>;

/** Far more than real documents have. A few kilobytes of link can unpack to a million rows, which would freeze the page. */
const MAX_ROWS = 2000;
/** Each method can need a QR code. */
const MAX_METHODS = 30;
const MAX_TEXT_LENGTH = 100_000;
/** Limits fields that the page repeats: the currency sign in every amount, the number and payee in every Pay link. */
const MAX_REPEATED_LENGTH = 200;
const MAX_METHOD_LENGTH = 5000;

/** Throws if the value isn't a quote or invoice. A malformed list also throws: skipping rows would show a wrong total. */
export function readSnapshot(doc: unknown): Snapshot {
  if (!isObject(doc) || (doc.kind !== 'quote' && doc.kind !== 'invoice') || !text(doc.number))
    throw damaged();
  const pay = record(doc.pay ?? {});
  const methods = pay.methods ?? pay.payMethods;
  const payments = list(doc.payments).map(payment => texts(record(payment), ['date', 'amount', 'method']));
  // A negative payment would raise the balance above the total.
  if ([doc.deposit, ...payments.map(({ amount }) => amount)].some(amount => Number(amount) < 0))
    throw damaged();
  return {
    kind: doc.kind,
    v: Number(text(doc.v)) || 1,
    calc: Number(text(doc.calc)) || undefined,
    ...texts(doc, ['date', 'until', 'due', 'status', 'title', 'when', 'notes']),
    ...texts(doc, ['taxLabel', 'taxRate', 'deposit', 'code', 'email']),
    ...texts(doc, ['number', 'currency', 'payee'], MAX_REPEATED_LENGTH),
    from: list(doc.from).flatMap(line => text(line) ?? []),
    to: list(doc.to).flatMap(line => text(line) ?? []),
    lines: list(doc.lines).map(line => texts(record(line), ['desc', 'qty', 'unit', 'price'])),
    payments,
    pay: {
      ...texts(pay, ['paypalMe', 'venmo', 'cashtag', 'payLink', 'payLinkLabel', 'upi'], MAX_METHOD_LENGTH),
      ...texts(pay, ['payment', 'accountName', 'iban', 'bic']),
      methods:
        methods == null
          ? undefined
          : list(methods, MAX_METHODS).map(method =>
              texts(
                record(method),
                ['type', 'value', 'label', 'accountName', 'iban', 'bic'],
                MAX_METHOD_LENGTH,
              ),
            ),
    },
  };
}

const damaged = (): Error => new TypeError('Not a quote or invoice');

/** Figures become text too: every reader of a figure accepts typed text. */
function text(value: unknown, maxLength = MAX_TEXT_LENGTH): string | undefined {
  if (value == null) return undefined;
  if (typeof value !== 'string' && typeof value !== 'number') throw damaged();
  if (String(value).length > maxLength) throw linkTooBig();
  return withoutDeceptiveCharacters(String(value));
}

const texts = <Key extends string>(from: Fields, keys: Key[], maxLength?: number): { [K in Key]?: string } =>
  Object.fromEntries(keys.map(key => [key, text(from[key], maxLength)])) as { [K in Key]?: string };

function record(value: unknown): Fields {
  if (!isObject(value)) throw damaged();
  return value;
}

function list(value: unknown, maxLength = MAX_ROWS): unknown[] {
  if (value == null) return [];
  if (!Array.isArray(value)) throw damaged();
  if (value.length > maxLength) throw linkTooBig();
  return value;
}
