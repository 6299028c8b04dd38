/** The words of a Fountain file, without its notes, its cut scenes, its outline and its markup. */
export const cleanScript = (text: string): string =>
  text
    .replaceAll('\r', '')
    .replace(/\/\*[^]*?(?:\*\/|$)/g, '')
    .replace(/\[\[[^]*?(?:\]\]|$)/g, '')
    .split('\n')
    .filter(line => !OUTLINE.test(line))
    .map(withoutMarkup)
    .join('\n');

/** Sections, synopses and page breaks. */
const OUTLINE = /^\s*(?:#|=(?!=)|={3,}\s*$)/;

/** How far emphasis may reach: a line full of loose marks would take minutes without a bound. */
const STARS = /(\*{1,3})(?=\S)(.{1,2000}?)(?<=\S)\1/g;
const UNDERSCORES = /(^|\s)_(?=\S)(.{1,2000}?)(?<=\S)_(?=$|[\s.,!?;:])/g;

function withoutMarkup(line: string): string {
  const text = line.trim();
  const centred = text.length > 1 && text.startsWith('>') && text.endsWith('<');
  return (centred ? text.slice(1, -1).trim() : text)
    .replace(/^~ ?/, '')
    .replace(STARS, '$2')
    .replace(UNDERSCORES, '$1$2');
}
