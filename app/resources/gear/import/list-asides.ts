/** Finds the lines around a typed list that are neither items nor headings, such as those of a letter. */
import { groupBy } from '../../../core/base/text';
import { listedHeading } from './headings';
import { share, type Line } from './list-line-facts';

const GREETING =
  /^(?:hi|hello|hey|dear|good (?:morning|afternoon)|hallo|liebe[rs]?|sehr geehrte[rs]?|guten tag|bonjour|bonsoir|salut|hola|buenos d[ií]as|ciao|buongiorno|hoi|beste|ol[aá]|hej)\b/i;
const FAREWELL =
  /^(?:(?:many |kind |best |warm )?(?:thanks|thank you|regards|wishes)|cheers|best|yours|(?:viele |liebe |beste |mit freundlichen )?gr(?:ü|u)(?:ß|ss)en?|danke|merci|cordialement|bien à|saludos|gracias|un saludo|grazie|(?:cordiali )?saluti|(?:met vriendelijke )?groet(?:en|jes)?|bedankt|obrigad[oa]|abra[cç]os?|mvh)\b/i;
/** "Client: Blue Door Films", above the list. */
const FORM_FIELD = /^[^:]{2,30}: \S/;
const LONGEST_SIGNATURE = 5;

/** Finds sentences, and the greeting and the signature of a letter whose items all have quantities or prices. */
export function findAsides(lines: Line[]): Set<Line> {
  const isDetailed = ({ text }: Line): boolean => !text;
  const [first, last] = [lines.findIndex(isDetailed), lines.findLastIndex(isDetailed)];
  const list = lines.slice(first, last + 1).filter(({ marked }) => !marked);
  const inLetter = list.length > 3 && share(list, isDetailed) >= 0.9;
  const opening = inLetter ? lines.slice(0, first).findLastIndex(line => line.beforeGap || line.marked) : -1;
  const closing = inLetter ? lines.findIndex((line, index) => index > last && line.afterGap) : -1;
  // Some people end every line in a full stop.
  const fewSentences = share(lines, isSentence) <= 0.2;
  const farewell = lines.findIndex(
    ({ text, afterGap }, index) =>
      afterGap && index >= lines.length - LONGEST_SIGNATURE && FAREWELL.test(text),
  );
  const formEnd = lines.findIndex(({ beforeGap }) => beforeGap);
  const top = lines.slice(0, formEnd + 1);
  const isForm = share(top, ({ text }) => FORM_FIELD.test(text)) >= 0.5 && top.every(({ text }) => text);
  const form = isForm ? formEnd : -1;
  const pages = findPageNumbers(lines);
  const thanks = lines.length - 1;
  const greeted = GREETING.test(lines[0]?.text ?? '') && !lines[0]?.product;
  const introduced = greeted && lines[1]?.marked && !lines.slice(2).some(({ marked }) => marked);
  return new Set(
    lines.filter((line, index) => {
      // "Here's what is in the van:" introduces the whole list.
      if (pages.has(line)) return true;
      if (introduced && index < 2) return true;
      if (index <= form || (index === 0 && namesColumns(line.text))) return true;
      if (index === thanks && index > 3 && FAREWELL.test(line.text) && !line.product) return true;
      if (line.marked || !line.text) return false;
      const outside =
        index <= opening ||
        (closing >= 0 && index >= closing) ||
        (farewell > 0 && index >= farewell) ||
        (index === 0 && line.beforeGap && GREETING.test(line.text));
      const isNumber = !/\p{L}/u.test(line.text);
      return line.product && !isNumber
        ? outside && line.text.split(' ').length > 5
        : outside || (fewSentences && isSentence(line));
    }),
  );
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
