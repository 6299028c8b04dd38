/** Finds the directions in a line: "[smile]" or "(beat)". They are shown, but not read aloud. */

const CLOSING = { '[': ']', '(': ')' };
type Opening = keyof typeof CLOSING;

/** Returns the start and end of every direction, brackets included. Directions don't nest. */
export function directionsIn(text: string, openings: readonly Opening[] = ['[', '(']): [number, number][] {
  const found: [number, number][] = [];
  // Without this bound, each unclosed bracket would search the rest of the text again.
  const lastClosing = new Map(openings.map(opening => [opening, text.lastIndexOf(CLOSING[opening])]));
  for (let at = 0; at < text.length; at++) {
    const opening = text[at] as Opening;
    if (at > (lastClosing.get(opening) ?? -1)) continue;
    const end = text.indexOf(CLOSING[opening], at) + 1;
    found.push([at, end]);
    at = end - 1;
  }
  return found;
}

/** Replaces every direction with a space. */
export function withoutDirections(text: string, openings?: readonly Opening[]): string {
  let rest = '';
  let from = 0;
  for (const [start, end] of directionsIn(text, openings)) {
    rest += `${text.slice(from, start)} `;
    from = end;
  }
  return rest + text.slice(from);
}

/** Whether a line consists of directions only. */
export const allDirection = (text: string): boolean => !!text.trim() && !withoutDirections(text).trim();
