/** Finds the words in languages that put no spaces between them. */

/** Writing systems that put no spaces between words. */
const UNSPACED =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;

let segmenter: Intl.Segmenter | undefined;

/**
 * Splits a text without spaces into words. In most languages, it is a single word. In Japanese, Chinese or Thai, it can
 * be a whole sentence: unsplit, the prompter would race through it, and couldn't follow a voice.
 */
export function segmentWords(text: string): string[] {
  if (!UNSPACED.test(text)) return [text];
  // Firefox has `Intl.Segmenter` only since version 125. A word has about two characters.
  if (!('Segmenter' in Intl)) return text.match(/..?/gsu) ?? [];
  segmenter ??= new Intl.Segmenter(undefined, { granularity: 'word' });
  return [...segmenter.segment(text)].filter(({ isWordLike }) => isWordLike).map(({ segment }) => segment);
}
