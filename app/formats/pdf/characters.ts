/**
 * The standard fonts of a PDF show 217 characters, each written as one byte (WinAnsiEncoding). These functions bring
 * any text down to them: what the fonts have is kept, letters lose the accents that the fonts lack, and signs become
 * words or nothing.
 */

/** Characters that have a byte of their own outside Latin-1. */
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

/** Characters that the fonts lack and that plain ones can stand for. An amount in any currency stays an amount. */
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

/** Emoji, arrows, dingbats and their kin, invisible marks that steer text, and accents with no letter to stand on. */
const DROPPED = /[\u{10000}-\u{10ffff}\u2190-\u2bff\p{Cf}\p{M}]/u;

/** A fraction that the fonts lack is written out, and needs a space after a digit: "2⅜" must not become "23/8". */
const MIXED_NUMBER = /(\d)([\u2150-\u215f\u2189])/g;

/** `text` as the fonts can show it, one character per byte. Text that was mapped before comes out as it went in. */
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
  // "ő" is an "o" with an accent, and text copied out of a PDF writes "fi" as one character.
  const plain = char.normalize('NFKD').replace(/\p{M}/gu, '');
  return plain !== char && /^[\0-\u024f⁄]+$/.test(plain) ? enc(plain) : '?';
}

/**
 * The document's title is shown by the viewer, not drawn in a font, and has an encoding of its own (PDFDocEncoding):
 * it differs from the fonts' in these bytes.
 */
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
    '\xa0': ' ', // no-break space: its byte is the euro sign there
    '\xad': '-', // soft hyphen: the fonts draw a hyphen
  }),
);

export function encTitle(text: string): string {
  return enc(text).replace(/[\x80-\xa0\xad]/g, char => IN_TITLE.get(char) ?? '');
}

/** Mapped text as it stands between the parentheses of a string in a PDF. */
export const escaped = (text: string) => text.replace(/[\\()]/g, '\\$&');
