/**
 * Recognises sentences in a typed list, such as "heres what im bringing" or "needs a new plate". They can be worded in
 * any way, but hardly without a pronoun or an auxiliary verb, and the names of equipment have neither.
 */
import { withoutAccents, splitWordList } from './cell-text';

const TALK = new Set(
  splitWordList(
    `i, ive, me, someone, we, weve, you, your, youre, it, its, theyre, is, are, was, were, isnt, have, has, need, needs, dont,
      doesnt, didnt, cant, wont, would, should, please, pls, bringing, heres, theres, thats, whats, lets, let, this, these, know,
      ich, du, wir, wars, ihr, euch, dir, dich, mir, mich, uns, ist, sind, habe, haben, brauche, brauchen, kannst, bitte,
      anbei, falls, sag, hier, nehme, mitnehme,
      je, tu, nous, vous, avons, avez, est, sont, voici, voila, peux, pouvez, faut, besoin, dis, prends,
      yo, te, os, tengo, tenemos, necesito, necesitamos, hay, llevo, llevamos, puedes, favor, dime, avisame, aqui, esto,
      ho, abbiamo, ecco, serve, servono, sono, porto, portiamo, fammi, fatemi, puoi,
      ik, jij, jullie, wij, heb, hebben, dit, kun, kunnen, laat, graag, nodig, neem, zijn,
      eu, voce, tenho, temos, preciso, precisamos, segue, levo, jag, jeg, har, dig, deg, mig, meg, dette, mam, mamy, jest`,
  ),
);

/** "here's" and "it’s" count as one word. The "U" of "BP-U60" and the "i" of "S4/i" are none. */
const wordsOf = (text: string): string[] =>
  text.replace(/['’](?=(?:s|m|ve|re|t)\b)/g, '').match(/(?<![\p{L}\d\-/.])\p{L}+(?![\p{L}\d\-/])/gu) ?? [];

/** "IS" in capitals is a part of a lens, and the "I" of "Mark I" a number. */
const isTalkWord = (word: string, index: number, words: string[]): boolean =>
  TALK.has(withoutAccents(word)) &&
  (word.length === 1 ? !/^m(?:ar)?k$/i.test(words[index - 1] ?? '') : word !== word.toUpperCase());

export function isTalk(text: string): boolean {
  const words = wordsOf(text);
  return words.length > 1 && words.some(isTalkWord);
}

/** These begin a remark about something that was named before: "needs a new plate", "it's a bit loud". */
const REMARK = new Set(
  splitWordList(
    `is, isnt, are, was, it, its, theyre, has, needs, doesnt, ist, sind, braucht, fehlt, est, manque, esta, falta, manca,
      heeft`,
  ),
);

/** "Mist een poot" is Dutch for "lacks a leg", but "Mist filter" and "Mist 1/8" are items. */
const LACKS = /^mist (?!filter|machine|diffus|\d\/)/i;

/** Whether a line needs another one before it to make sense, such as "needs a new plate". */
export const startsLikeRemark = (text: string): boolean =>
  (text.includes(' ') && REMARK.has(withoutAccents(wordsOf(text)[0] ?? ''))) || LACKS.test(text);
