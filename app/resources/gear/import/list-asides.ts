/** Finds the lines around a typed list that are neither items nor headings, such as those of a letter. */
import { groupBy } from '../../../core/base/text';
import { standardCategory } from './category-words';
import { listedHeading } from './headings';
import { share, type Line } from './list-line-facts';
import { namesMaker } from './product-words';

const FAREWELL =
  /^(?:(?:many |kind |best |warm )?(?:thanks|thank you|regards|wishes)|cheers|ta|best|yours|(?:viele |liebe |beste |mit freundlichen )?gr(?:ü|u)(?:ß|ss)en?|danke|merci|cordialement|bien à|saludos|gracias|un saludo|grazie|(?:cordiali )?saluti|(?:met vriendelijke )?groet(?:en|jes)?|bedankt|obrigad[oa]|abra[cç]os?|mvh)(?!\p{L})/iu;
/** "Tom", "Rachel Moore" and "LG Anna", or an address, a number or a link. */
const SIGNATURE =
  /^(?:[/~–—-]? ?\p{Lu}[\p{L}'’.-]*(?: \p{Lu}[\p{L}'’.-]*){0,3} ?x*|.*(?:\S@\S|www\.|https?:|\d{5}|\d{3} ?\d{3}).*)$/u;
/** "Client: Blue Door Films", above the list. */
const FORM_FIELD = /^[^:]{2,30}: \S/;
const LONGEST_ENDING = 8;
const LONGEST_OPENING = 6;

export function findAsides(lines: Line[]): Set<Line> {
  const opening = endOfOpening(lines);
  const ending = startOfEnding(lines, opening >= 0);
  const pages = findPageNumbers(lines);
  // Some people end every line in a full stop.
  const fewSentences = share(lines, isSentence) <= 0.2;
  return new Set(
    lines.filter(
      (line, index) =>
        index <= opening ||
        index >= ending ||
        pages.has(line) ||
        (fewSentences && !line.marked && !line.product && isSentence(line)),
    ),
  );
}

/** Whether a line belongs to the list for certain: it has a quantity or a price, or names a product or a kind of kit. */
const isItem = ({ text, meaning }: Line): boolean =>
  !text || namesMaker(text) || (!!meaning.category && !!standardCategory(text));

/** Returns the index of the last line before the list: a greeting, a sentence or a form. */
function endOfOpening(lines: Line[]): number {
  const listed = listedLines(lines);
  const first = listed?.first ?? lines.findIndex(isItem);
  const top = lines.slice(0, Math.min(first < 0 ? lines.length - 1 : first, LONGEST_OPENING));
  const formEnd = top.findIndex(({ beforeGap }) => beforeGap);
  const isForm = share(top.slice(0, formEnd + 1), ({ text }) => FORM_FIELD.test(text)) >= 0.5;
  const talk = top.findLastIndex((line, index) => line.talk && !headsGroup(line, lines, index));
  const gap = listed ? top.findLastIndex(({ beforeGap }) => beforeGap) : -1;
  const columns = namesColumns(lines[0]?.text ?? '') ? 0 : -1;
  return Math.max(isForm ? formEnd : -1, talk, gap, columns);
}

/** "What I have" is a heading if "What I need" follows. */
const headsGroup = (line: Line, lines: Line[], index: number): boolean =>
  !line.beforeGap &&
  lines
    .slice(index + 1)
    .some(
      other =>
        other.marked === line.marked && (line.marked || (other.talk && other.afterGap && !other.beforeGap)),
    );

/** Returns the index of the first line below the list. */
function startOfEnding(lines: Line[], inLetter: boolean): number {
  const listed = listedLines(lines);
  const last = listed?.last ?? lines.findLastIndex(isItem);
  const start = lines.findIndex((line, index) => {
    if (index <= Math.max(last, 0) || line.marked) return false;
    if (listed && line.afterGap) return true;
    const rest = lines.slice(index);
    const end = rest.at(-1) ?? line;
    const isClosed = saysBye(end) || end.text.endsWith('!') || SIGNATURE.test(end.text);
    if (!isClosed || rest.length > LONGEST_ENDING) return false;
    const isApart = line.afterGap || line.text.endsWith('!');
    return saysBye(line) || (inLetter && isApart && !rest.some(({ product }) => product));
  });
  return start < 0 ? lines.length : start;
}

const saysBye = ({ talk, text }: Line): boolean => talk || FAREWELL.test(text);

/** Where all items have a quantity, a price or a bullet, other lines above or below them are none. */
function listedLines(lines: Line[]): { first: number; last: number } | null {
  const isListed = ({ text, mark }: Line): boolean => !text || !!mark;
  const [first, last] = [lines.findIndex(isListed), lines.findLastIndex(isListed)];
  const items = lines.slice(first, last + 1).filter(({ marked }) => !marked);
  return items.length > 3 && share(items, isListed) >= 0.9 ? { first, last } : null;
}

/** Finds "Page 1 of 3" and "Page 2 of 3" between the items of a copied document. */
function findPageNumbers(lines: Line[]): Set<Line> {
  const read = lines.map(({ text }) => /^(\p{L}+\.?) (\d{1,3}) ?(\/|\p{Ll}{2,3}) ?(\d{1,3})$/u.exec(text));
  const documents = groupBy(lines.keys(), index => {
    const [, word = '', , of = '', last = ''] = read[index] ?? [];
    return word && `${word} ${of} ${last}`;
  });
  const areCounted = (found: number[]): boolean =>
    found.length > 1 &&
    found.every((index, i) => !i || Number(read[index]?.[2]) === Number(read[found[i - 1] ?? 0]?.[2]) + 1);
  return new Set(
    [...documents].flatMap(([key, found]) =>
      key && areCounted(found) ? found.flatMap(index => lines[index] ?? []) : [],
    ),
  );
}

const isSentence = ({ text }: Line): boolean => /\p{L}{2}[.!?]$/u.test(text) && text.split(' ').length > 3;

/** "Qty Description Rate Days Total": the headings of columns that were lost in copying. */
const namesColumns = (text: string): boolean =>
  text.split(' ').length > 2 && text.split(' ').every(word => listedHeading(word));
