/*
 * Checks the mapping of text to the fonts' one-byte characters, and then the further step to the
 * encoding of a PDF's title. Bytes from \x80 to \xa0 are written as escapes in the expected texts.
 */
import { expect, test } from 'vitest';
import { enc, encTitle } from './characters';

test.each([
  ['Latin-1 letters and signs are kept', 'Größe ½ £5 ©', 'Größe ½ £5 ©'],
  ['typographic signs have bytes of their own', '“Ž” – €5 … ™', '\x93\x8e\x94 \x96 \x805 \x85 \x99'],
  ['letters the fonts lack lose their marks', 'Łódź, Ağrı, őęčǽ, Việt', 'Lódz, Agri, oecæ, Viet'],
  ['signs made of several characters are taken apart', 'of\ufb01ce №5 CO₂ ⅓', 'office No5 CO2 1/3'],
  ['a fraction stays apart from its whole number', '2⅜ pages, 1½, ⅛', '2 3/8 pages, 1½, 1/8'],
  ['decomposed letters are composed first', 'Mu\u0308ller Z\u030c', 'Müller \x8e'],
  ['accents without a letter of their own are dropped', 'm\u0303 1\ufe0f\u20e3', 'm 1'],
  ['invisible characters are dropped', '\u202a+49 170 123\u202c\u200b\ufeff', '+49 170 123'],
  ['every space is a plain one', '1\u202f234\u2009567\u2003m\u200a.\u3000', '1 234 567 m . '],
  ['line breaks, tabs and other controls are spaces', 'a\tb\nc\x07d', 'a b c d'],
  ['an amount stays an amount', '₹1,200.00 ₪5 −3', 'Rs 1,200.00 ILS 5 -3'],
  ['arrows point, emoji and dingbats go', 'A → B 🎬✓ ⇒', 'A > B  '],
  ['other scripts show that something stood there', 'Γειά', '????'],
])('%s', (_, text, mapped) => {
  expect(enc(text)).toBe(mapped);
  // Callers may pass text that is mapped already, as a heading does when it wraps. Bytes such as
  // \x93 must therefore come back unchanged.
  expect(enc(mapped), 'mapped twice').toBe(mapped);
});

test('the document title uses PDFDocEncoding', () => {
  // The euro sign goes from \x80 to \xa0 while the no-break space, which was \xa0, becomes a plain
  // space.
  expect(encTitle('Call sheet — €5\u00a0“ž”')).toBe('Call sheet \x84 \xa05 \x8d\x9e\x8e');
});
