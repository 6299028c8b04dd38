/** Finds the words in languages that put no spaces between them. */

/** Writing systems that put no spaces between words. */
const UNSPACED =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;

let segmenter: Intl.Segmenter | undefined;

/**
 * Returns the words of a text that has no spaces. In most languages, that is the text itself. A Japanese sentence would
 * otherwise count as one word: the prompter would race through it, and couldn't follow a voice.
 */
export function segmentWords(text: string): string[] {
  if (!UNSPACED.test(text)) return [text];
  // Firefox has `Intl.Segmenter` only since version 125. A word has about two characters.
  if (!('Segmenter' in Intl)) return text.match(/..?/gsu) ?? [];
  segmenter ??= new Intl.Segmenter(undefined, { granularity: 'word' });
  return [...segmenter.segment(text)].filter(({ isWordLike }) => isWordLike).map(({ segment }) => segment);
}
