/** Measures how well the script follows simulated talents, who read as people do and are sometimes misheard. */
import { expect, test, vi } from 'vitest';
import { buildScript, textToLines } from '../../formats/scripts/script';
import { analyse } from '../script-lines';
import { segmentWords } from '../words';
import { tokensOf, wordsOf } from './align';
import { ENGLISH, JAPANESE, SPANISH, THAI } from './fixtures/texts';
import { listen, type SpeechRecogniser } from './listen';

let recogniser: SpeechRecogniser;
class Simulated implements Partial<SpeechRecogniser> {
  constructor() {
    recogniser = this as unknown as SpeechRecogniser;
  }
  start(): void {}
  abort(): void {}
}
vi.stubGlobal('SpeechRecognition', Simulated);
vi.stubGlobal('navigator', { language: 'en' });

/** A fixed series of numbers from 0 to 1, so that a failure can be repeated. */
function series(seed: number): () => number {
  let state = seed + 1;
  return () => (state = (state * 48_271) % 2_147_483_647) / 2_147_483_647;
}

interface Language {
  text: string;
  adLibs: string[];
  /** What the speech recogniser writes between two words: a space or nothing. */
  space: string;
}
// prettier-ignore
const LANGUAGES: Record<string, Language> = {
  English: { text: ENGLISH, space: ' ', adLibs: ['um you know', 'and that is the thing about it', 'sorry let me say that again'] },
  Spanish: { text: SPANISH, space: ' ', adLibs: ['bueno pues', 'y eso es lo que hay que ver', 'perdón lo digo otra vez'] },
  Japanese: { text: JAPANESE, space: '', adLibs: ['ええと', 'それはとても大事なことです', 'すみませんもう一度言います'] },
  Thai: { text: THAI, space: '', adLibs: ['เอ่อ', 'นั่นแหละคือสิ่งที่สำคัญ', 'ขอโทษขอพูดอีกครั้ง'] },
};

const MISHEARD = 0.06;
const AD_LIB = 0.2;
/** How many words may lie between the talent and the text. On the screen, these are two or three rows. */
const NEAR = 12;

/**
 * Reads a script to the listener, word by word.
 * @param leaps the share of sentences that are skipped, and of those that are read twice
 * @returns the number of words said, and at how many of them the text was elsewhere
 */
function read({ text, adLibs, space }: Language, leaps: number, seed: number): [said: number, off: number] {
  const random = series(seed);
  const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!;
  const lines = analyse(buildScript('', textToLines(text)));
  const tokens = tokensOf(lines);
  const split = (sentence: string): string[] =>
    sentence
      .split(/[\s—-]+/)
      .flatMap(segmentWords)
      .filter(word => wordsOf(word).length);
  const sentences = lines.flatMap(line => line.text.split(/(?<=[.?!。])\s*/).map(split));
  const words = sentences.flat();
  expect(words).toHaveLength(tokens.length);

  const said: (readonly [word: string, at: number])[] = [];
  let start = 0;
  for (const sentence of sentences) {
    const luck = random();
    const times = luck < leaps ? 0 : luck < 2 * leaps ? 2 : 1;
    for (let time = 0; time < times; time++)
      said.push(...sentence.map((word, place) => [word, start + place] as const));
    start += sentence.length;
    if (random() < AD_LIB) said.push(...split(pick(adLibs)).map(word => [word, start - 1] as const));
  }

  let shown = 0;
  const { stop } = listen({
    lines,
    from: { line: lines[0]?.id, through: 0 },
    onAim(line, through) {
      const first = tokens.findIndex(({ id }) => id === line);
      shown = first + Math.round(through * (tokens[first]?.n ?? 0)) - 1;
    },
    onStatus: () => {},
  });
  const results: string[][] = [[]];
  let off = 0;
  for (const [word, at] of said) {
    results.at(-1)?.push(random() < MISHEARD ? pick(words) : word);
    const transcripts = results.map(heard => [{ transcript: heard.join(space) }]);
    recogniser.onresult?.(Object.assign(new Event('result'), { results: transcripts }));
    if (random() < 0.1) results.push([]);
    if (Math.abs(shown - at) > NEAR) off++;
  }
  stop();
  return [said.length, off];
}

const RUNS = 25;
test.each(
  Object.entries(LANGUAGES).flatMap(([name, language]) => [
    { name, language, how: 'with ad-libs', leaps: 0, most: 0.004 },
    { name, language, how: 'with ad-libs, and skips and repeats sentences', leaps: 0.05, most: 0.04 },
  ]),
)('the script follows a talent who reads $name $how', ({ language, leaps, most }) => {
  let [said, off] = [0, 0];
  for (let seed = 0; seed < RUNS; seed++) {
    const run = read(language, leaps, seed);
    said += run[0];
    off += run[1];
  }
  expect(off / said).toBeLessThan(most);
});
