/** Reads the newest version from the update feed, for Macs that can't update themselves. */

/** Returns the version that the feed names, or null. */
export const versionIn = (feed: string): string | null =>
  /^version:[^\S\n]*["']?(\d+\.\d+\.\d+)/m.exec(feed)?.[1] ?? null;

const partsOf = (version: string): number[] =>
  version
    .replace(/^v/, '')
    .split('.')
    .map(part => (/^\d+$/.test(part) ? Number(part) : 0));

export function isNewer(version: string, than: string): boolean {
  const [parts, others] = [partsOf(version), partsOf(than)];
  for (const index of [0, 1, 2]) {
    const difference = (parts[index] ?? 0) - (others[index] ?? 0);
    if (difference) return difference > 0;
  }
  return false;
}
