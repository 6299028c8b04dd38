/** Returns the first letters of the first two words in capitals, or "?" for an empty name. */
export const initials = (name: string): string =>
  [...name.matchAll(/(\S)\S*/gu)]
    .slice(0, 2)
    .map(([, letter]) => letter)
    .join('')
    .toUpperCase() || '?';
