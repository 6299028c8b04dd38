/**
 * PDF's standard fonts have only 217 characters, each encoded as one byte (WinAnsiEncoding). These functions map any
 * text to that set: unsupported accents are removed, and unsupported symbols are spelled out or dropped.
 */

/** The WinAnsi bytes of characters outside Latin-1. */
const MAP = new Map(
  Object.entries({
    '€': '\x80',
    '‚': '\x82',
    ƒ: '\x83',
    '„': '\x84',
    '…': '\x85',
    '†': '\x86',
    '‡': '\x87',
    '‰': '\x89',
    Š: '\x8a',
    '‹': '\x8b',
    Œ: '\x8c',
    Ž: '\x8e',
    '‘': '\x91',
    '’': '\x92',
    '“': '\x93',
    '”': '\x94',
    '•': '\x95',
    '–': '\x96',
    '—': '\x97',
    '™': '\x99',
    š: '\x9a',
    '›': '\x9b',
    œ: '\x9c',
    ž: '\x9e',
    Ÿ: '\x9f',
    '→': '>',
  }),
);

/** ASCII replacements for characters that the fonts lack. Currency signs become codes, so amounts keep their unit. */
const PLAIN = new Map(
  Object.entries({
    ł: 'l',
    Ł: 'L',
    đ: 'd',
    Đ: 'D',
    ı: 'i',
    ħ: 'h',
    Ħ: 'H',
    ŧ: 't',
    Ŧ: 'T',
    ĸ: 'k',
    ŉ: 'n',
    ŋ: 'n',
    Ŋ: 'N',
    ſ: 's',
    '\u2010': '-', // hyphen
    '\u2011': '-', // non-breaking hyphen
    '\u2012': '-', // figure dash
    '\u2212': '-', // minus sign
    '\u2032': "'", // prime
    '\u2033': '"', // double prime
    '\u2044': '/', // fraction slash
    '₹': 'Rs ',
    '₪': 'ILS ',
    '₺': 'TL ',
    '₽': 'RUB ',
    '₩': 'KRW ',
    '₴': 'UAH ',
    '₱': 'PHP ',
    '₦': 'NGN ',
    '฿': 'THB ',
    '₫': 'VND ',
    '₡': 'CRC ',
    '₲': 'PYG ',
    '₸': 'KZT ',
    '₼': 'AZN ',
    '₾': 'GEL ',
    '₵': 'GHS ',
  }),
);

/**
 * Characters that are dropped: emoji, arrows, dingbats, invisible formatting characters and leftover combining marks.
 */
const DROPPED = /[\u{10000}-\u{10ffff}\u2190-\u2bff\p{Cf}\p{M}]/u;

/** A fraction that the fonts lack is written out, and needs a space after a digit: "2⅜" must not become "23/8". */
const MIXED_NUMBER = /(\d)([\u2150-\u215f\u2189])/g;

/** Maps `text` to WinAnsi, one character per byte. Mapping already mapped text changes nothing. */
export function enc(text: string): string {
  // oxlint-disable-next-line no-control-regex
  if (/^[\x20-\x7e]*$/.test(text)) return text;
  let mapped = '';
  for (const char of text.normalize('NFC').replace(MIXED_NUMBER, '$1 $2')) mapped += encChar(char);
  return mapped;
}

/** Whether `enc` writes "?" for any character of the text. */
export const hasUnsupported = (text: string): boolean => enc(text.replaceAll('?', '')).includes('?');

function encChar(char: string): string {
  const code = char.codePointAt(0) ?? 0;
  if (code < 32 || code === 127) return ' ';
  if (code < 256) return char;
  const known = MAP.get(char) ?? PLAIN.get(char);
  if (known !== undefined) return known;
  if (/\p{Z}/u.test(char)) return ' ';
  if (DROPPED.test(char)) return '';
  // Decompose the character: "ő" becomes "o", and the "fi" ligature becomes two letters.
  const plain = char.normalize('NFKD').replace(/\p{M}/gu, '');
  return plain !== char && /^[\0-\u024f⁄]+$/.test(plain) ? enc(plain) : '?';
}

/** The title in a PDF's metadata uses PDFDocEncoding. This table maps the WinAnsi bytes that differ from it. */
const IN_TITLE = new Map(
  Object.entries({
    '\x80': '\xa0', // €
    '\x82': '\x91', // ‚
    '\x83': '\x86', // ƒ
    '\x84': '\x8c', // „
    '\x85': '\x83', // …
    '\x86': '\x81', // †
    '\x87': '\x82', // ‡
    '\x89': '\x8b', // ‰
    '\x8a': '\x97', // Š
    '\x8b': '\x88', // ‹
    '\x8c': '\x96', // Œ
    '\x8e': '\x99', // Ž
    '\x91': '\x8f', // ‘
    '\x92': '\x90', // ’
    '\x93': '\x8d', // “
    '\x94': '\x8e', // ”
    '\x95': '\x80', // •
    '\x96': '\x85', // –
    '\x97': '\x84', // —
    '\x99': '\x92', // ™
    '\x9a': '\x9d', // š
    '\x9b': '\x89', // ›
    '\x9c': '\x9c', // œ
    '\x9e': '\x9e', // ž
    '\x9f': '\x98', // Ÿ
    '\xa0': ' ', // no-break space (0xa0 is the euro sign in PDFDocEncoding)
    '\xad': '-', // soft hyphen: the fonts draw a hyphen
  }),
);

export function encTitle(text: string): string {
  return enc(text).replace(/[\x80-\xa0\xad]/g, char => IN_TITLE.get(char) ?? '');
}

/** Escapes text for use in a PDF string literal. */
export const escaped = (text: string) => text.replace(/[\\()]/g, '\\$&');
