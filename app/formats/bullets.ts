/** Reads what stands before and around the text of a line in a typed list: indentation, bullets, numbers and frames. */

// U+F0B7 is the bullet that Word puts on the clipboard.
const MARKS = '[-*•·・–—▪▫◦●○■□◆◇‣⁃►▶➤➢➔➜★☆✩✪✦✧❖❑❒☐☑✓✔✗✘\uf0b7]+';
/** These can also begin a name, such as "+48V box", unless a space follows. */
const SPACED_MARKS = '(?:[#=_~>→+]+ |#+(?=\\p{L}{2}))';
const NUMBER = /\(?\d{1,3}(?: ?[.)]|\/)/.source;
const LETTER = /\(?[A-Za-z][.)/]/.source;
const CHECKBOX = /\[[ xX]?\]/.source;
const PICTURES = /(?:\p{Extended_Pictographic}|\p{Regional_Indicator}|\p{Emoji_Modifier}|\u200d|\ufe0f)+/u
  .source;
const BULLET = new RegExp(
  `^ ?(?:${MARKS}|${SPACED_MARKS}|(?:${NUMBER}|${LETTER}|\\d{1,3}:) |${PICTURES})?(?: ?${CHECKBOX}){0,4} ?(?:${PICTURES})? ?`,
  'u',
);
const INDENT = new RegExp(`^[ \\t]*(?:(?:${MARKS}|${NUMBER}) *)?(?:${CHECKBOX} ?){0,4}[ \\t]*`, 'gm');
/** The ✅ or ❌ behind a line. */
const TICK = /\s(?:[☑✓✔✗✘✅❌❎]\ufe0f?)+\s*$/u;
/** A tick between a name and its remark: "Radio mics ✘ still charging". */
const TICK_BETWEEN = /(?<=\S) [☑✓✔✗✘✅❌❎]\ufe0f? (?=\S)/u;
const FRAME = '-–—=*_~#>]';
const LONGEST_MARK = 20;
/** A heading in brackets, such as "[Van]", but not the checkbox "[x]". */
const IN_BRACKETS = /^\[([^[\]]{2,60})\]$/;

/** Removes each line's indentation and bullet. Notes apps and Word write both with tabs, which separate no columns. */
export const withoutIndents = (text: string): string => text.replace(INDENT, '');

/** Collapses white space, so that later patterns only have to match single spaces, and removes bullet and frame. */
export function withoutBullet(text = ''): string {
  const line = text
    .replace(TICK, '')
    .replace(TICK_BETWEEN, ' | ')
    .replace(/\s{2,}|[^\S ]/g, ' ')
    .replace(/\*\*|~~|`/g, '')
    .replace(/(?<!\S)\*(?=\S)([^*]+)\*(?!\S)/g, '$1')
    .trim()
    .replace(IN_BRACKETS, '$1');
  const bullet = bulletOf(line);
  const bare = line.slice(bullet.length).trim();
  // A heading between lines of signs: "--- CAMERA ---" and "== Camera ==".
  const framed = /[-–—=*_~#]/.test(bullet) && bullet.trim().startsWith(bare.slice(-1) || ' ');
  return framed ? withoutTrailing(bare, FRAME).trim() : bare;
}

/** Returns how a line is set apart, in a form that is equal for lines of one kind: "1." and "12." are. */
export function bulletStyleOf(text = ''): string {
  const lead = (/^\s*\*\*/.test(text) ? '**' : bulletOf(text.trimStart()).trim())
    .replace(/\d+/, '1')
    .replace(/^(\(?)[A-Za-z](?=[.)/])/, '$1a')
    .replace(/[☐☑✓✔✗✘]|\[.?\]/gu, '☐')
    .replace(new RegExp(PICTURES, 'gu'), '☻');
  const end = text.slice(-LONGEST_MARK).trimEnd();
  const tail = end.slice(withoutTrailing(end, FRAME).length);
  return lead || tail ? `${lead}${tail && ` ${tail}`}` : '';
}

const bulletOf = (text: string): string => BULLET.exec(text.slice(0, LONGEST_MARK))?.[0] ?? '';

/** Strips any of `characters` from the end of `text`. A regex would take quadratic time on a long run of them. */
export function withoutTrailing(text: string, characters: string): string {
  let end = text.length;
  while (end && characters.includes(text.charAt(end - 1))) end--;
  return text.slice(0, end);
}
