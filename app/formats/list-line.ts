/** Reads one line of a typed equipment list: its name, and any quantity, serial number and price beside it. */
import { withoutTrailing } from './bullets';
import { QUANTITY_WORDS, splitOffQuantity, UNIT_AFTER_COUNT, withNumberWordAsDigit } from './line-count';
import { removeDetails } from './line-parts';

export interface ListLine {
  name: string;
  quantity: string;
  serial: string;
  price: string;
  /** What doesn't belong to the name: "450 €/day". */
  remark?: string;
}

const SERIAL =
  /(?<![\p{L}\d])(s\/no?|sn|ser\. ?n(?:o|r)\.?|seri(?:al|e|en|ale)?(?:[ -]?(?:n(?:o|r|um\p{L}*)|#))\.?|serial|n[°ºo]?\.? (?:de |di )?s[eé]rie|matricola|シリアル(?:番号)?)( ?[:#.]? ?)([a-z0-9][a-z0-9\-/_.]{2,39}) ?[)\]]?/iu;
/** A product number such as the "850X" of "SN850X". Serial numbers are longer. */
const MODEL_NUMBER = /^\d{3,4}[a-z]{0,2}$/i;

// "Sony FX9 - £9,500", "Stativ (45 €)" and "Card x2 - $30 each" end in a price.
const AMOUNT = /\d{1,3}(?:[.,' ]\d{3})+(?:[.,]\d\d?)?|\d+(?:[.,]\d\d?)?/.source;
const CODE = 'euros?|pounds|dollars|eur|gbp|usd|aud|cad|chf|sek|nok|dkk|kr|pln|zł|czk|kč|huf|inr|zar';
const SIGN = '[£$€¥₹₩₽₺円]';
const PRICE = new RegExp(
  `[ ,;:=–—(-](?:~|approx\\.?|circa|about|ca?\\.|rund|env\\.|je|à|at|for|für|ab)? ?((?:${SIGN}|(?:${CODE}) ) ?(?:${AMOUNT})(?:[.,][-–])?|(?:${AMOUNT})(?:,[-–])? ?(?:${SIGN}|(?:${CODE})(?!\\p{L})))` +
    '(?: ?(?:/ ?(?:szt|st|pc|pi|pz|ea|u)\\p{L}*|each|ea|apiece|pièce|ciascun[oa]|l.un[oa]|cad\\.?|cadauno|c/u|cada(?: un[oa])?|(?:a|à|je|la|par|per|pro) ?(?:st|pi|pe|unit)\\p{L}*))?\\.?\\)?$',
  'iu',
);
const LONGEST_PRICE = 30;
const LONGEST_DETAIL = 60;
const PRICE_WORDS =
  'value|worth|price|cost|paid|(?:neu)?(?:wert|preis)|valeur|prix|valor|precio|valore|prezzo|(?:nieuw)?waarde|prijs';
// The label before a price, as in "Sony FX6, value £5,100".
const PRICE_LABEL = new RegExp(`[ ,](?:${PRICE_WORDS})$`, 'i');
// A price that only its label marks as one: "Sony FX6 worth 5000".
const LABELLED_PRICE = new RegExp(`(?<=[ ,(](?:${PRICE_WORDS}):?) (${AMOUNT})\\)?$`, 'i');

// A shop's number for an article: "Article no. 55123", "Bestellnr.: 10-4423" and "SKU 88123", but not "Tripod no. 4".
const ARTICLE_NUMBER =
  /^(?:\p{L}[\p{L}.-]* ){0,2}(?:[\p{L}.-]*(?:nr|nummer|number)|no|num|n[°º]|ref|r[ée]f|code|sku|ean|upc|asin)[.:]* ?#?(?=\S*\d{3})[\w./-]+$/iu;

// The price of a hire: "£15.00/day" and "12 € pro Tag".
const RATE_TEXT = `(?:[£$€¥] ?(?:${AMOUNT})|(?:${AMOUNT}) ?[£$€¥]) ?(?:/ ?|(?:per|pro|par|por|al|a) )(?:day|week|tag|woche|jour|semaine|d[ií]a|semana|dag|giorno|dzie[nń]|d)`;
const RATE = new RegExp(`^${RATE_TEXT}$`, 'iu');
const RATE_AFTER = new RegExp(`[ (](${RATE_TEXT})\\)?$`, 'iu');

const LINKS = /(?: [-–—|:,])? \(?((?:https?:\/\/|www\.)[^\s)]+)\)?/g;

const ONLY_QUANTITY = new RegExp(`^(?:${QUANTITY_WORDS})[.:]* ?(\\d{1,3})$`, 'i');

// A price in front, with what follows it: "£2,950 - bought in January".
export const LEADING_PRICE = new RegExp(
  `^([£$€¥] ?(?:${AMOUNT})|(?:${AMOUNT}) ?(?:[£$€¥円]|(?:${CODE})(?![\\p{L}-])))(?:[ ,;:–—-]+(.+))?$`,
  'iu',
);

/**
 * Reads a line that holds nothing but details of the item above it, such as "£4,999.00", "Qty: 2" or "S/N 123". What
 * follows a price is returned as its name.
 */
export function readDetailLine(line: string): ListLine | null {
  if (line.length > LONGEST_DETAIL) return null;
  // "Qty: 3 £69.00" has nothing between its details.
  const details = line.split(/ [-–—|·•] |[,;] |(?<= \d{1,3}) (?=[£$€])/);
  return joinDetails(details.map(readOneDetail)) ?? readOneDetail(line);
}

/** Joins the details of a line that holds several, such as "Qty 2 — £15.00/day". */
function joinDetails(details: (ListLine | null)[]): ListLine | null {
  const joined = (field: keyof ListLine): string =>
    details.flatMap(detail => detail?.[field] || []).join(', ');
  return details.length > 1 && details.every(Boolean)
    ? { name: joined('name'), quantity: joined('quantity'), serial: joined('serial'), price: joined('price') }
    : null;
}

function readOneDetail(line: string): ListLine | null {
  const none = { name: '', quantity: '', serial: '', price: '' };
  const isCode = ARTICLE_NUMBER.test(line) && !SERIAL.test(line);
  if (isCode || RATE.test(line) || /^(?:https?:|www\.)\S+$/i.test(line)) return { ...none, name: line };
  const [, amount, remark = ''] = LEADING_PRICE.exec(line) ?? [];
  if (amount) return { ...none, name: remark, price: amount };
  const quantity = ONLY_QUANTITY.exec(line)?.[1];
  if (quantity) return { ...none, quantity };
  const { name, serial, price } = readListLine(` ${line}`);
  // A quantity before the price of one: "2 x €79.00".
  const [, times] = (price && /^(\d{1,3}) ?[x×]$/i.exec(name.trim())) || [];
  if (times) return { ...none, quantity: times, price };
  const isOnlyLabel = !name || PRICE_LABEL.test(` ${name}`);
  return (serial && !name) || (price && isOnlyLabel) ? { ...none, serial, price } : null;
}

// A price with the words that introduce it: "insured for £500" and "Neuwert: 299 €".
const PRICE_PART = new RegExp(
  `^(?:(?:${PRICE_WORDS}|replacement|insured|new|used|purchase|for|at|of)[: ]+){0,4}(?<price>.*)$`,
  'iu',
);
const SERIAL_PART =
  /^(?:ser(?:ial)?\.? ?(?:no\.?|number|#)?|#)[:. ]*(?=\S{5,}$)(?=.*\d{3})([a-z\d][\w\-/.]+)$/i;

/** Reads a part that holds nothing but a price, a serial number or a quantity. */
function readPart(part: string, found: Omit<ListLine, 'name'>): boolean {
  if (part.length > LONGEST_DETAIL) return false;
  const take = (field: 'price' | 'serial' | 'quantity', value: string | undefined): boolean => {
    if (!value || found[field]) return false;
    found[field] = value;
    return true;
  };
  const { price: amount = '' } = PRICE_PART.exec(part)?.groups ?? {};
  const [whole, price] = PRICE.exec(` ${amount}`) ?? [];
  if (whole === ` ${amount}` || LABELLED_PRICE.test(` ${part}`))
    return take('price', price ?? LABELLED_PRICE.exec(` ${part}`)?.[1]);
  const { rest, serial } = takeSerial(part);
  if (!rest && serial) return take('serial', serial);
  const count =
    ONLY_QUANTITY.exec(part)?.[1] ??
    /^[x×]? ?(\d{1,3})$/i.exec(part.replace(UNIT_AFTER_COUNT, ''))?.[1] ??
    '';
  return take('serial', SERIAL_PART.exec(part)?.[1]) || (count !== part && take('quantity', count));
}

/** Splits a line such as "2x Sony FX6, SN 4011223, £5,000" into its parts. */
export function readListLine(text: string): ListLine {
  const [rate = '', remark] = RATE_AFTER.exec(text.slice(-LONGEST_PRICE)) ?? [];
  const links = Array.from(text.matchAll(LINKS), ([, link]) => link);
  if (links.length) {
    const line = readListLine(text.replace(LINKS, ''));
    return { ...line, remark: [line.remark, ...links].filter(Boolean).join(', ') };
  }
  if (remark)
    return { ...readListLine(withoutTrailing(text.slice(0, text.length - rate.length), ' ,;:–—-@')), remark };
  const found = { quantity: '', serial: '', price: '' };
  // Only the first label counts. "Snoot" reads like one, and has no number.
  const hasSerial = /\d/.test(SERIAL.exec(text)?.[3] ?? '0');
  const { rest: line, serial } = takeSerial(
    removeDetails(text, part => (hasSerial || !SERIAL.test(part)) && readPart(part, found)),
  );
  const end = line.slice(-LONGEST_PRICE);
  const [match = '', price = ''] = (!found.price && (PRICE.exec(end) ?? LABELLED_PRICE.exec(end))) || [];
  const rest = withoutTrailing(line.slice(0, line.length - match.length), ' ,;:–—-@');
  // "Two lights, £1,900" leaves open whether that is the price of one.
  const isCounted = !(price || found.price) || /(?:each|apiece|per \p{L}+)\)?$/iu.test(text);
  const named = price ? withoutTrailing(rest.replace(PRICE_LABEL, ''), ' ,;:–—-') : rest;
  const { name, quantity } = splitOffQuantity(isCounted ? withNumberWordAsDigit(named) : named);
  return {
    name,
    quantity: found.quantity || quantity,
    serial: found.serial || serial,
    price: found.price || price,
  };
}

function takeSerial(line: string): { rest: string; serial: string } {
  const found = SERIAL.exec(line);
  const [match = '', label = '', between = '', serial = ''] = found ?? [];
  if (!found || !/\d/.test(serial)) return { rest: line, serial: '' };

  const before = withoutTrailing(line.slice(0, found.index), ' ,;([-–');
  // "SN850X 2TB" and "SnapBag-40 grey" are names. An "sn" that is joined to its value is a label only after a name.
  const glued = label.toLowerCase() === 'sn' && !between;
  if (glued && (/^\D/.test(serial) || MODEL_NUMBER.test(serial))) return { rest: line, serial: '' };
  // One label can stand before several serial numbers: "SN 5512001, 5512002" and "S/N 3D001 + 3D002".
  const end = found.index + match.length;
  const isAlike = (other = ''): boolean => /\d/.test(other) && Math.abs(other.length - serial.length) < 2;
  const [others = '', next] =
    / *(?:[,+&/]|and|und|et|y|e|en) *([a-z\d][\w\-/.]{3,39}) ?(?:[)\]]|$)/iy.exec(line.slice(end)) ?? [];
  const more = isAlike(next) ? others : '';
  const after = line.slice(end + more.length);
  // "(SN 4011223, from 2022)" leaves its last bracket behind.
  const isOpen = /[([][^)\]]*$/.test(line.slice(0, found.index)) && !/[)\]]$/.test(match + more);
  const rest = `${before} ${isOpen ? after.replace(/[)\]]/, '') : after}`.replace(/(?<! ) +(?=[,;]|$)/g, '');
  return { rest, serial: more ? `${serial}, ${next}` : serial };
}
