/** Reads one line of a typed equipment list: its name, and any quantity, serial number and price beside it. */
import { withoutEnd } from './bullets';

export interface ListLine {
  name: string;
  quantity: string;
  serial: string;
  price: string;
}

/** "3 pcs", "2 Stück", "4 st" and "5枚". */
const UNIT =
  'pcs?|pieces?|units?|ea|off|stk|st|st[uü]cke?|pi[eè]ces?|exemplaires?|uds?|unidades|pz|pezzi|pe[cç]as|stuks?|szt|ks|kpl|db|台|本|枚|個|点|つ|セット|套|个|件|张|개|대|шт';
// "(2) Lav mic" behind a bullet, "3xC-stand" and "3 x 4K monitor" are counts; "4x5 camera" is not.
const COUNT_BEFORE = /^(?:\((?=\d+\) ))?(\d{1,3})(?:\) | ?[x×] | ?×(?=\D)|x(?!lr\b)(?=\D))/i;
// "Four (4) BP-U70 batteries", as contracts write it.
const WRITTEN_COUNT =
  /^(?:one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|fifteen|twenty) \((\d{1,3})\) (?=\S)/i;
// "2 light stands", "2 - Stands", "N° 08 diffusori" and "3 Stk. Kabel" are counts; "360 camera" is not.
const PLAIN_COUNT = new RegExp(
  `^(?:(?:n[°º.]|nr\\.?) ?)?0*(\\d{1,2})(?: ?(?:nos?|${UNIT})(?!\\p{L})\\.? ?(?=\\S)| [-–] (?=\\d?\\p{L})| (?=\\p{L}))`,
  'iu',
);
// "16 mm camera", "3 point lighting kit" and "2 in 1 reflector" start with a measure.
const MEASURE =
  /^(?:[cmk]?m|k?w|watts?|m?[av]|volts?|m?ah|wh|k?hz|[kmgt]b|in|inch(?:es)?|ft|f(?:oo|ee)t|zoll|pouces|pollici|k?g|lbs?|oz|[diklps]|min|hours?|ch|channels?|kan[aä]le?|canaux|canal[ei]s?|way|wege|point|stops?|steps?|pins?|ports?|bay|axis|light (?:kit|set)|person|piece|part|section|stage|degrees?|series|gen|er|fach|fold|pack|x)(?![\p{L}\d-])/iu;
// "14 June" is a day.
const MONTH =
  /^(?:jan(?:uary|uar|uari|vier)?|feb(?:ruary|ruar|ruari|braio|rero)?|f[ée]vr(?:ier)?|mar(?:ch|s|zo)?|m[aä]rz|maart|apr(?:il|ile)?|a[vb]ril|ma[iy]|mei|mayo|maggio|june?|juni|juin|junio|giugno|july?|juli|juillet|julio|luglio|aug(?:ust|ustus)?|ao[uû]t|agosto|sept?(?:ember|embre|iembre)?|settembre|o[ck]t(?:ober|obre)?|octubre|ottobre|nov(?:ember|embre)?|noviembre|de[cz](?:ember)?|d[ée]cembre|dic(?:iembre|embre)?)(?!\p{L})/iu;
// "56 f1.2" and "35 GM" are lenses.
const FOCAL_LENGTH = /^\d{2} (?:[ft]\/?\d|(?:gm|art|macro|prime|dg|dn|is|usm)\b)/i;
// "Batteries: 8x NP-F970".
const LABEL = /^[^:]{2,40}: (?=\d|n[°º.r])(?!.*, ?\d)/i;
// "Lens x2" is a count. A capital X joined to its number is a model: "Fuji X100", "Insta360 X4".
const COUNT_AFTER =
  / (?:(?:[x×] ?|X )(\d{1,3})|\((?:[x×] ?)?(\d{1,3}) ?[x×]?\)) ?$|(?<=[^\d ])×(\d{1,3})$|: ?(?<= )(\d{1,3})$/;
// "Camera x2 (FX6)", "C-stands (6) - van" and "Stand, 2 pcs (van)".
const COUNT_BETWEEN = new RegExp(
  ` (?:[x×] ?(\\d{1,3})(?= [(#@→–—-])|\\((\\d{1,3})\\)(?= [–—-])|(\\d{1,3}) (?:${UNIT})\\.?(?= \\())`,
  'i',
);
// "Softbox 2x", but a "Teleconverter 2x" magnifies.
const TIMES_AFTER = / (\d)[x×]$/i;
const MAGNIFIER = /convert|extend|zoom|doubl|multipl/i;
// "HD 25, 2 Stück", "Stand (3 pcs)", "Battery - qty 6".
const UNIT_AFTER = new RegExp(`[ ,(](\\d{1,3}) ?(?:${UNIT})\\.?\\)?$`, 'iu');
const QUANTITY_WORDS =
  'qty|quantity|anzahl|menge|qté|quantité|cant|cantidad|q\\.?tà|quantità|aantal|qtd|antal|数量';
const QUANTITY_AFTER = new RegExp(`[ ,(](?:${QUANTITY_WORDS})[.:]? ?(\\d{1,3})\\)?$`, 'i');
// "12 x 12 silk", "4 x 5.65 filter" and "8 x 8ft frame" are sizes. "2 x 50 mm" and "4 x 64 GB" are counts.
const SIZE_BEFORE =
  /^(\d{1,3}) ?[x×] ?(?:\1 ?(?:ft|cm|in|['’"”])|\d\d?(?:\.\d+)?(?: |$)(?!(?:x|[cm]?m|[gt]b|k?wh?|k|v|ft|in|inch|kg|lbs?|pin)\b))/i;
// "Silk 12 x 12" and "Cards 4 x 256" are sizes too, but "DJI Mic 2 x 2" is probably two of them.
const SIZE_AFTER = / (?:([4-9]|\d{2,3}) [x×] \1|\d{1,2} [x×] (?:[3-9]\d|\d{3}))$/i;
/** Matches the "x" or the unit behind a quantity that stands alone, as in "3 pcs". */
export const UNIT_BEHIND = new RegExp(`(?<=\\d) ?(?:x|×|each|${UNIT})\\.?$`, 'iu');
const ONLY_COUNT = /^(?:\d{1,3} ?[xX×]|[xX×] ?\d{1,3}|\(\d{1,3}\))?$/;
const SERIAL =
  /(?<![\p{L}\d])(s\/n|sn|serial(?: number| no\.?)?|serien-?(?:nr\.?|nummer)|serienummer|n[°ºo]\.? (?:de )?s[eé]rie|matricola|シリアル(?:番号)?)( ?[:#]? ?)([a-z0-9][a-z0-9\-/_.]{2,39}) ?[)\]]?/iu;
/** A product number such as the "850X" of "SN850X". Serial numbers are longer. */
const MODEL_NUMBER = /^\d{3,4}[a-z]{0,2}$/i;

// "Sony FX9 - £9,500", "Stativ (45 €)" and "Card x2 - $30 each" end in a price.
const AMOUNT = /\d{1,3}(?:[.,' ]\d{3})+(?:[.,]\d\d?)?|\d+(?:[.,]\d\d?)?/.source;
const CODE = 'eur|gbp|usd|chf|sek|nok|dkk|pln|czk';
const PRICE = new RegExp(
  `[ ,;:=–—(-]((?:[£$€¥]|(?:${CODE}) ) ?(?:${AMOUNT})(?:,[-–])?|(?:${AMOUNT})(?:,[-–])? ?(?:[£$€¥円]|${CODE}))` +
    '(?: ?(?:each|ea|apiece|pièce|ciascun[oa]|cad\\.?|cadauno|c/u|cada un[oa]|(?:a|à|je|la|par|per|pro) ?(?:st|pi|pe|unit)\\p{L}*))?\\.?\\)?$',
  'iu',
);
const LONGEST_PRICE = 30;
const LONGEST_DETAIL = 60;
const PRICE_WORDS =
  'value|worth|price|cost|paid|(?:neu)?wert|preis|valeur|prix|valor|precio|valore|prezzo|(?:nieuw)?waarde|prijs';
// "Sony FX6, value £5,100".
const PRICE_LABEL = new RegExp(`[ ,](?:${PRICE_WORDS})$`, 'i');
// "Sony FX6 worth 5000".
const LABELLED_PRICE = new RegExp(`(?<=[ ,(](?:${PRICE_WORDS}):?) (${AMOUNT})\\)?$`, 'i');

// "Article no. 55123", "Bestellnr.: 10-4423" and "SKU 88123", but not "Tripod no. 4".
const ARTICLE_NUMBER =
  /^(?:\p{L}[\p{L}.-]* ){0,2}(?:[\p{L}.-]*(?:nr|nummer|number)|no|num|n[°º]|ref|r[ée]f|code|sku|ean|upc|asin)[.:]* ?#?(?=\S*\d{3})[\w./-]+$/iu;

const ONLY_QUANTITY = new RegExp(`^(?:${QUANTITY_WORDS})[.:]* ?(\\d{1,3})$`, 'i');

// "£2,950 - bought in January".
const PRICE_BEFORE = new RegExp(
  `^([£$€¥] ?(?:${AMOUNT})|(?:${AMOUNT}) ?(?:[£$€¥円]|(?:${CODE})(?!\\p{L})))(?:[ ,;:–—-]+(.+))?$`,
  'iu',
);

/**
 * Reads a line that holds nothing but details of the item above it, such as "£4,999.00", "Qty: 2" or "S/N 123". What
 * follows a price is returned as its name.
 */
export function readDetail(line: string): ListLine | null {
  if (line.length > LONGEST_DETAIL) return null;
  const [, amount, remark = ''] = PRICE_BEFORE.exec(line) ?? [];
  if (amount) return { name: remark, quantity: '', serial: '', price: amount };
  const none = { name: '', quantity: '', serial: '', price: '' };
  if (ARTICLE_NUMBER.test(line) && !SERIAL.test(line)) return { ...none, name: line };
  const quantity = ONLY_QUANTITY.exec(line)?.[1];
  if (quantity) return { ...none, quantity };
  const { name, serial, price } = readListLine(` ${line}`);
  // "2 x €79.00".
  const [, times] = (price && /^(\d{1,3}) ?[x×]$/i.exec(name.trim())) || [];
  if (times) return { ...none, quantity: times, price };
  const isOnlyLabel = !name || PRICE_LABEL.test(` ${name}`);
  return (serial && !name) || (price && isOnlyLabel) ? { ...none, serial, price } : null;
}

export function readListLine(text: string): ListLine {
  const { rest: line, serial } = takeSerial(withoutLeader(text));
  const end = line.slice(-LONGEST_PRICE);
  const [found = '', price = ''] = PRICE.exec(end) ?? LABELLED_PRICE.exec(end) ?? [];
  const rest = withoutEnd(line.slice(0, line.length - found.length), ' ,;:–—-@');
  const item = readCount(price ? withoutEnd(rest.replace(PRICE_LABEL, ''), ' ,;:–—-') : rest);
  return { ...item, serial, price };
}

/** Reads "C-stand ....... 8" as "C-stand x8", and "FX6 ..... 5.800 €" as "FX6 - 5.800 €". */
function withoutLeader(text: string): string {
  const leader = /(?:\.{4,}|…{2,}|_{4,}) */.exec(text);
  if (!leader) return text;
  const end = text.slice(leader.index + leader[0].length);
  return `${withoutEnd(text.slice(0, leader.index), ' ')} ${/^\d{1,3}$/.test(end) ? 'x' : '- '}${end}`;
}

/** Reads "Flight case (x3)" and "4x Sandbag" in a table without quantities, where "Camera (2)" is the second camera. */
export function readTimes(name: string): { name: string; quantity: string } {
  const item = /^\d{1,3} ?[x×]|[ (][x×] ?\d{1,3}\)?$/i.test(name) ? readCount(name) : { name, quantity: '' };
  return item.name ? item : { name, quantity: '' };
}

/** True if the lines are numbered without a dot, as in "1 Camera", "2 Tripod", "3 Monitor", "4 Drone". */
function haveRunningNumbers(lines: string[]): boolean {
  const numbers = lines.flatMap(line => Number(PLAIN_COUNT.exec(line)?.[1]) || []);
  return numbers.length > 3 && numbers.every((number, place) => number === place + 1);
}

// "1.2 Tripod", below "1 Camera".
const OUTLINE_NUMBER = /^(\d{1,2}(?:\.\d{1,2}){1,2})[.)]? (?=\S)/;

/** True if most lines are numbered like the sections of a document: 1.1, 1.2, 2.1. A "1.4 extender" isn't. */
export function haveOutlineNumbers(lines: string[]): boolean {
  const numbers = lines.flatMap(line => OUTLINE_NUMBER.exec(line)?.[1] ?? []);
  const last = numbers.map(number => Number(number.split('.').at(-1)));
  return (
    numbers.length > 2 &&
    numbers.length >= 0.5 * lines.length &&
    new Set(numbers).size === numbers.length &&
    last.every((number, index) => number <= 1 || number - 1 === last[index - 1])
  );
}

export const withoutOutlineNumber = (line: string): string =>
  line.replace(OUTLINE_NUMBER, '').replace(/^\d{1,2} (?=\p{L})/u, '');

// "12 - 40in C-stands" and "2 24-70", where most other lines begin with a clear count.
const COUNT_OR_SIZE = /^(\d{1,2})(?: [-–—])? (?=\d)/;

function haveCountsBefore(lines: string[]): boolean {
  const certain = lines.filter(line => countBefore(line)).length;
  const others = lines.filter(line => /^\d/.test(line) && !countBefore(line));
  return (
    certain > others.length &&
    certain + others.length >= 0.8 * lines.length &&
    others.every(line => COUNT_OR_SIZE.test(line))
  );
}

/** Writes "12 - 40in C-stands" as "(12) 40in C-stands". */
const withCountInBrackets = (line: string): string => line.replace(COUNT_OR_SIZE, '($1) ');

// "C-stand 8" and "C-stand - 8".
const NUMBER_AFTER = / ([-–—=] ?)?(\d{1,2})$/;
const LONGEST_COUNT = 6;

/** True if nearly all lines end in a bare number that is their count, as in "C-stand 8", but not in "Zeiss 35". */
function haveCountsAfter(lines: string[]): boolean {
  const ends = lines.flatMap(line => {
    const [, dash, count] = NUMBER_AFTER.exec(line.slice(-LONGEST_COUNT)) ?? [];
    return count ? { dash, count: Number(count) } : [];
  });
  if (ends.length < 4) return false;
  if (ends.every(({ dash }) => dash)) return ends.length >= 0.7 * lines.length;
  // "Mavic 3" and "Ronin 2" end in their model, and "Case 1" and "Case 2" in their number.
  const names = new Set(lines.map(line => withoutEnd(line, '0123456789')));
  return (
    ends.length >= 0.9 * lines.length &&
    names.size === lines.length &&
    ends.some(({ count }) => count === 1) &&
    ends.filter(({ count }) => count <= 8).length * 2 >= ends.length
  );
}

/** Writes "C-stand 8" as "C-stand x8". */
const withMarkedCount = (line: string): string =>
  line.slice(0, -LONGEST_COUNT) + line.slice(-LONGEST_COUNT).replace(NUMBER_AFTER, ' x$2');

// "£5,000 Sony FX6".
const havePricesBefore = (lines: string[]): boolean =>
  lines.filter(line => PRICE_BEFORE.exec(line)?.[2]).length >= 0.6 * lines.length;

const withPriceBehind = (line: string): string => line.replace(PRICE_BEFORE, '$2 - $1');

const BARE_NUMBER = /^[x×]? ?(\d{1,3}) ?(?:x|×|pcs)?$/i;

/** Whether a line that is only a number follows each of several items. "35", "50" and "85" below each other are lenses. */
function haveCountsBelow(lines: string[]): boolean {
  const isCount = (line = ''): boolean => BARE_NUMBER.test(line);
  const counts = lines.filter(isCount).length;
  return (
    counts >= 0.4 * lines.length &&
    lines.every((line, index) => !isCount(line) || (index > 0 && !isCount(lines[index - 1])))
  );
}

const withLabelledCount = (line: string): string => line.replace(BARE_NUMBER, 'qty $1');

/** Ways of writing that only the whole list reveals, each with how to write its lines as `readListLine` expects them. */
const HABITS: [has: (lines: string[]) => boolean, rewrite: (line: string) => string][] = [
  [haveRunningNumbers, line => line.replace(PLAIN_COUNT, '')],
  [haveCountsAfter, withMarkedCount],
  [haveCountsBefore, withCountInBrackets],
  [havePricesBefore, withPriceBehind],
  [haveCountsBelow, withLabelledCount],
];

export function withoutHabit(lines: string[]): string[] {
  const [, rewrite] = HABITS.find(([has]) => has(lines)) ?? [];
  return rewrite ? lines.map(rewrite) : lines;
}

// "Sony FX6 body 150.00 2 300.00": a rate, the days and the total, copied from a PDF.
const FIGURES = /(?: \d[\d.,]*){2,}$/;
const LONGEST_FIGURES = 40;

/** Returns how many figures stand in columns behind the names, if most lines end in several with cents. Otherwise 0. */
export function countFigures(lines: string[]): number {
  const ends = lines.map(line => FIGURES.exec(line.slice(-LONGEST_FIGURES))?.[0] ?? '');
  const priced = ends.filter(end => /\d[.,]\d\d(?: |$)/.test(end));
  if (priced.length < 4 || priced.length < 0.7 * lines.length) return 0;
  // A name can end in a figure too: "Sennheiser 416".
  return Math.min(...priced.map(end => end.trim().split(' ').length));
}

export function withoutFigures(line: string, count: number): string {
  const end = line.slice(-LONGEST_FIGURES);
  return line.slice(0, -LONGEST_FIGURES) + end.replace(new RegExp(`(?: \\d[\\d.,]*){${count}}$`), '');
}

function takeSerial(line: string): { rest: string; serial: string } {
  const found = SERIAL.exec(line);
  const [match = '', label = '', between = '', serial = ''] = found ?? [];
  if (!found || !/\d/.test(serial)) return { rest: line, serial: '' };

  const before = withoutEnd(line.slice(0, found.index), ' ,;([-–');
  // "SN850X 2TB" and "SnapBag-40 grey" are names. An "sn" that is joined to its value is a label only after a name.
  const glued = label.toLowerCase() === 'sn' && !between;
  if (glued && (ONLY_COUNT.test(before) || MODEL_NUMBER.test(serial) || /^Sn[a-z]/.test(match)))
    return { rest: line, serial: '' };
  return { rest: `${before} ${line.slice(found.index + match.length)}`.replace(/ +(?=[,;]|$)/g, ''), serial };
}

function readCount(line: string): Pick<ListLine, 'name' | 'quantity'> {
  const [label = ''] = LABEL.exec(line) ?? [];
  const before = countBefore(line.slice(label.length));
  const after = before ? null : countAfter(line);
  const between = before || after ? null : COUNT_BETWEEN.exec(line);
  const rest = between ? line.slice(between.index + between[0].length) : '';
  const name = before
    ? label + before.rest
    : withoutEnd(line.slice(0, (after ?? between)?.index), ' ,') + rest;
  const quantity = before?.count ?? (after ?? between)?.slice(1).find(Boolean) ?? '';
  return { name: withoutEnd(name, ' ,;:–—-').trim(), quantity };
}

function countBefore(line: string): { count: string; rest: string } | null {
  if (SIZE_BEFORE.test(line) || FOCAL_LENGTH.test(line)) return null;
  const times = COUNT_BEFORE.exec(line) ?? WRITTEN_COUNT.exec(line);
  const [match = '', count = ''] = times ?? PLAIN_COUNT.exec(line) ?? [];
  const rest = line.slice(match.length);
  return count && (times || !(MEASURE.test(rest) || MONTH.test(rest))) ? { count, rest } : null;
}

function countAfter(line: string): RegExpExecArray | null {
  if (SIZE_AFTER.test(line)) return null;
  const times = MAGNIFIER.test(line) ? null : TIMES_AFTER.exec(line);
  return COUNT_AFTER.exec(line) ?? times ?? UNIT_AFTER.exec(line) ?? QUANTITY_AFTER.exec(line);
}
