/** Folds text for comparison, so that "cafe" finds "Café" and "strasse" finds "Straße". */

const LETTERS = new Map(
  Object.entries({
    ø: 'o',
    đ: 'd',
    ł: 'l',
    ß: 'ss',
    æ: 'ae',
    œ: 'oe',
    ı: 'i',
    ς: 'σ',
    '‘': "'",
    '’': "'",
    '“': '"',
    '”': '"',
  }),
);
const FOLDED_LETTERS = new RegExp(`[${[...LETTERS.keys()].join('')}]`, 'g');
const BEYOND_ASCII = /[^\0-\x7f]/;

/** Accepts any stored value. */
export function fold(text: unknown): string {
  const lower = String(text ?? '').toLowerCase();
  if (!BEYOND_ASCII.test(lower)) return lower;
  return lower
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(FOLDED_LETTERS, letter => LETTERS.get(letter) ?? letter);
}

/** A stretch of a text, as start and end positions. */
export type TextRange = [start: number, end: number];

/** Returns the stretches of `text` whose folded form is one of the words, in order and without overlaps. */
export function ranges(text: string, words: readonly string[]): TextRange[] {
  // Folding can lengthen and shorten a text, so remember which letter each folded character came from.
  let folded = '';
  const origin: number[] = [];
  let at = 0;
  for (const letter of text) {
    const its = fold(letter);
    folded += its;
    for (let n = 0; n < its.length; n++) origin.push(at);
    at += letter.length;
  }
  /** Returns where the letter ends that the folded character before `position` came from. */
  const endOf = (position: number): number => {
    let next = position;
    while (next < origin.length && origin[next] === origin[position - 1]) next++;
    return origin[next] ?? text.length;
  };

  const found = words.flatMap(word => {
    const its: TextRange[] = [];
    for (
      let place = folded.indexOf(word);
      word && place >= 0;
      place = folded.indexOf(word, place + word.length)
    )
      its.push([origin[place] ?? 0, endOf(place + word.length)]);
    return its;
  });
  const merged: TextRange[] = [];
  for (const range of found.sort(([a], [b]) => a - b)) {
    const last = merged.at(-1);
    if (last && range[0] <= last[1]) last[1] = Math.max(last[1], range[1]);
    else merged.push(range);
  }
  return merged;
}
