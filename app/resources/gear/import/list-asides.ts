/** Finds the lines around a typed list that are neither items nor headings, such as those of a letter. */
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
  const thanks = lines.length - 1;
  return new Set(
    lines.filter((line, index) => {
      if (index <= form || (index === 0 && namesColumns(line.text))) return true;
      if (index === thanks && index > 3 && FAREWELL.test(line.text) && !line.product) return true;
      if (line.marked || !line.text) return false;
      const outside =
        index <= opening ||
        (closing >= 0 && index >= closing) ||
        (farewell > 0 && index >= farewell) ||
        (index === 0 && line.beforeGap && GREETING.test(line.text));
      return line.product
        ? outside && line.text.split(' ').length > 5
        : outside || (fewSentences && isSentence(line));
    }),
  );
}

const isSentence = ({ text }: Line): boolean => /\p{L}{2}[.!?]$/u.test(text) && text.split(' ').length > 3;

/** "Qty Description Rate Days Total": the headings of columns that were lost in copying. */
const namesColumns = (text: string): boolean =>
  text.split(' ').length > 2 && text.split(' ').every(word => listedHeading(word));
